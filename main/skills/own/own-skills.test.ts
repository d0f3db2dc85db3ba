/*
 * Runs saving and importing against real files and archives, then looks at what lies on disk and
 * what the library lists. Archives are made in memory with fflate, and some are altered byte by
 * byte afterwards, to get states that the packer wouldn't write. The callback given to
 * `importSkillFiles` stands for the user's answer about files beside a SKILL.md. Within a test the
 * steps build on each other, since each save or import changes which names and folders are taken.
 */
import { accessSync, constants, existsSync, readdirSync, readFileSync, symlinkSync, truncateSync } from 'node:fs'
import { deflateRawSync } from 'node:zlib'
import { strToU8, zipSync } from 'fflate'
import { expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { skillFile, skillsOnDisk } from '../skills.fixture'
import { readSkillForEditor, saveOwnSkill } from './edit-skills'
import { type Company, importSkillFiles } from './import-skills'

const zip = (files: Record<string, string>) =>
  zipSync(Object.fromEntries(Object.entries(files).map(([name, text]) => [name, strToU8(text)])))

/** With another number in the only entry of its directory. */
function markedInZip(zip: Uint8Array, field: number, value: number): Buffer {
  const bytes = Buffer.from(zip)
  // The end record of a zip without a comment is 22 bytes long and holds the directory's offset at
  // byte 16, which is 6 before the end. `field` counts from the start of the directory's entry.
  bytes.writeUInt16LE(value, bytes.readUInt32LE(bytes.length - 6) + field)
  return bytes
}

/** Two files of 101 MiB, which claim to be as small as they are packed. */
function bomb(): Buffer {
  const packed = deflateRawSync(Buffer.alloc(101 * 1024 * 1024), { level: 1 })
  // Level 0 stores the packed data as it is, so the sizes noted in the archive are the packed
  // ones.
  const bytes = Buffer.from(zipSync({ 'SKILL.md': packed, more: packed }, { level: 0 }))
  // Sets the method of each directory entry from stored to deflate. Two hex digits make a byte,
  // hence `index / 2`. Unpacked, the first file fits into the 200 MiB, and the second finds just
  // 99 left.
  for (const { index } of bytes.toString('hex').matchAll(/504b0102/g)) bytes.writeUInt16LE(8, index / 2 + 10)
  return bytes
}

test('a changed skill keeps its folder and its other keys; a copy of a shipped one keeps its tools', () => {
  const keys = 'license: MIT\nmetadata:\n  version: 2\n'
  const { at, library } = skillsOnDisk({
    'skills/old/SKILL.md': skillFile('old', keys),
    'app/skills/talk/SKILL.md': skillFile('Talk', 'tavrin-tools: slides\n'),
  })
  // Without an `id` it makes a new skill, with one it changes that skill.
  const save = (name: string, id?: string) => saveOwnSkill(library, { id, name, description: 'a: b', body: 'Go' }, {})

  expect(save('new', 'tavrin:old')).toMatchObject({ id: 'tavrin:old', name: 'new' })
  // The description is quoted because of its colon, and the keys that the editor doesn't know
  // follow unchanged.
  expect(readFileSync(at('skills/old/SKILL.md'), 'utf8')).toBe(
    `---\nname: new\ndescription: "a: b"\n${keys}---\n\nGo\n`,
  )
  expect(readSkillForEditor(library.listSkills()[0])).toMatchObject({ description: 'a: b', body: 'Go\n' })
  expect(() => save('NEW')).toThrow('已经有一个叫「NEW」的技能了')
  expect(() => save('x', 'builtin:talk')).toThrow('只能修改 Tavrin 自己的技能')
  // The name `old` is free again, but its folder still holds the skill now called `new`, so the
  // next free ending is taken.
  expect(save('old').id).toBe('tavrin:old-2')

  // No own skill is called this yet, so the tools come from the shipped `Talk`, found without
  // regard to case.
  save('talk')
  expect(readFileSync(at('skills/talk/SKILL.md'), 'utf8')).toContain('tavrin-tools: slides')
  expect(library.listSkills().map(({ source }) => source)).not.toContain('builtin')
})

test.skipIf(lacks.links)(
  'archives and folders are imported, each skill by itself, without what does not belong to it',
  async () => {
    // `inner` lies in `outer` but is a skill itself, so `run.py` goes with it. `node_modules` is
    // left out with the SKILL.md below it, because it holds none directly. Skills without a name
    // are called after their folder, or at the top of an archive after the archive.
    const { at, library } = skillsOnDisk({
      'in/pack.zip': zip({
        'outer/SKILL.md': skillFile('outer'),
        'outer\\docs\\说明.md': 'text',
        'outer/inner/skill.md': 'No name.',
        'outer/inner/run.py': '#!/usr/bin/env python3',
        'outer/../../escaped': '',
        'outer/node_modules/x/SKILL.md': skillFile('module'),
        '__MACOSX/outer/SKILL.md': '',
      }),
      'in/top.SKILL': zip({ 'SKILL.md': 'No name.' }),
      'in/notes.md': skillFile('linked'),
      'in/folder/.env': '',
      'in/folder/.git/HEAD': '',
    })
    // The link is relative and would point elsewhere after a move, so the import must write the
    // content it leads to.
    symlinkSync('../notes.md', at('in/folder/SKILL.md'))
    // The last path is already an own skill by the time its turn comes, and is passed over without
    // an error or a copy.
    const paths = ['in/pack.zip', 'in/top.SKILL', 'in/top.SKILL', 'in/folder/SKILL.md', 'skills/top/SKILL.md'].map(at)

    const { added, taken, errors } = await importSkillFiles(library, paths, async () => true)
    expect(added.map(({ name }) => name)).toEqual(['outer', 'inner', 'top', 'top', 'linked'])
    expect([taken, errors]).toEqual([['top'], []])
    // Folders made here have no dot in their names, so the filter leaves the files. A copied
    // `.git` would show up too.
    const files = readdirSync(at('skills'), { recursive: true, encoding: 'utf8' }).filter(path => path.includes('.'))
    expect(files.sort()).toEqual([
      ...['inner/SKILL.md', 'inner/run.py', 'linked/.env', 'linked/SKILL.md'],
      ...['outer/SKILL.md', 'outer/docs/说明.md', 'top-2/SKILL.md', 'top/SKILL.md'],
    ])
    expect(readFileSync(at('skills/linked/SKILL.md'), 'utf8')).toBe(skillFile('linked'))
    expect(existsSync(at('escaped'))).toBe(false)
    accessSync(at('skills/inner/run.py'), constants.X_OK)
  },
)

test('an imported skill and an older one of its name both stay, and the older one is used', async () => {
  // The list goes by folder name, and `letters` would come before `mine` and win. So a newcomer
  // takes the older skill's folder with an ending: `mine-2`, and for one inside a collection
  // `pack-2`.
  const { at, library } = skillsOnDisk({
    'skills/mine/SKILL.md': skillFile('Letters', '', 'Old.'),
    'skills/pack/memo/SKILL.md': skillFile('memo'),
    'new.zip': zip({ 'a/SKILL.md': skillFile('letters', '', 'New.'), 'b/SKILL.md': skillFile('Memo') }),
  })
  expect(await importSkillFiles(library, [at('new.zip')], async () => true)).toEqual({
    added: [
      { id: 'tavrin:mine-2', name: 'letters' },
      { id: 'tavrin:pack-2', name: 'Memo' },
    ],
    taken: ['letters', 'Memo'],
    errors: [],
  })
  expect(library.listSkills().map(({ id, problem }) => [id, problem !== undefined])).toEqual([
    ['tavrin:mine', false],
    ['tavrin:mine-2', true],
    ['tavrin:pack/memo', false],
    ['tavrin:pack-2', true],
  ])
  expect(readFileSync(at('skills/mine/SKILL.md'), 'utf8')).toContain('Old.')
})

test('a file that fails becomes a line, leaves nothing, and the others still come', async () => {
  const whole = zip({ 'SKILL.md': skillFile('whole') })
  // A local header takes 30 bytes and the name `SKILL.md` 8, so bytes 38 to 47 are the start of
  // the packed data, while the directory stays readable. In a directory entry, byte 8 holds the
  // flags, whose lowest bit means encrypted, and byte 10 the method.
  const { at, library } = skillsOnDisk({
    'short.zip': 'PK',
    'none.zip': zip({ 'README.md': '' }),
    'broken.zip': whole.map((byte, i) => (i >= 38 && i < 48 ? 0xff : byte)),
    'bomb.zip': bomb(),
    'notes.md': '',
    'locked.zip': markedInZip(whole, 8, 1),
    'unusual.zip': markedInZip(whole, 10, 12),
    'whole.zip': whole,
  })
  const paths = [
    'short.zip',
    'none.zip',
    'broken.zip',
    'bomb.zip',
    'notes.md',
    'locked.zip',
    'unusual.zip',
    'whole.zip',
  ].map(at)
  expect((await importSkillFiles(library, paths, async () => true)).errors).toEqual([
    'short.zip：不是有效的 zip 文件',
    'none.zip：压缩包里没有找到 SKILL.md',
    expect.stringMatching(/^broken\.zip：/),
    'bomb.zip：压缩包解开后超过 200 MB，没有导入',
    'notes.md：这个文件夹里没有 SKILL.md',
    'locked.zip：这个文件有密码保护，打不开',
    expect.stringMatching(/^unusual\.zip：压缩包的压缩方式不常见/),
  ])
  // Archives are unpacked in memory before a folder is made, so the failed ones leave none behind.
  expect(readdirSync(at('skills'))).toEqual(['whole'])
})

test('what lies beside a downloaded SKILL.md comes along only when the user says so, and never above 200 MB', async () => {
  const { at, library } = skillsOnDisk({
    'Downloads/SKILL.md': skillFile('one'),
    'Downloads/tax.pdf': '12345',
    'Downloads/photos/me.jpg': '12345',
    'large/SKILL.md': skillFile('two'),
    'large/film.mp4': '',
  })
  // Sets the length without writing 201 MiB of content. The import goes by the length.
  truncateSync(at('large/film.mp4'), 201 * 1024 * 1024)
  const asked: Company[] = []
  // `push` returns the new length, so the first question is answered with no (1 > 1) and the
  // second with yes (2 > 1).
  const comesAlong = async (company: Company) => asked.push(company) > 1
  const paths = ['Downloads/SKILL.md', 'Downloads/SKILL.md', 'large/SKILL.md'].map(at)
  const { added, errors } = await importSkillFiles(library, paths, comesAlong)
  expect(added.map(({ name }) => name)).toEqual(['one', 'one', 'two'])
  // Asked twice for three imports: what is too large is never offered. The SKILL.md isn't counted,
  // which leaves two files of 5 bytes.
  expect(asked).toEqual(Array(2).fill({ folder: at('Downloads'), files: 2, size: 10 }))
  // `two` is among the added ones as well, since its SKILL.md is written and reported before the
  // error is thrown.
  expect(errors).toEqual(['SKILL.md：已导入，但旁边的文件超过 200 MB，没有一起导入'])
  expect(library.listSkills().map(({ files }) => files)).toEqual([0, 2, 0])
})

// A folder with a name that is otherwise skipped is kept when it holds a SKILL.md itself.
// `node_modules/x` shows the other side: there the SKILL.md lies one level further down.
test.each(['Build', 'dist', 'Venv'])('a skill named "%s" is one like any other, also in an archive', async name => {
  const { at, library } = skillsOnDisk({
    'in.zip': zip({ [`${name.toLowerCase()}/SKILL.md`]: skillFile(`${name} 2`) }),
    'skills/node_modules/x/SKILL.md': skillFile('module'),
  })
  saveOwnSkill(library, { name, description: 'a', body: 'Go' }, {})
  await importSkillFiles(library, [at('in.zip')], async () => true)
  expect(library.listSkills().map(skill => skill.name)).toEqual([name, `${name} 2`])
})
