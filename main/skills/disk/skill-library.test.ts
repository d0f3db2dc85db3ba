/*
 * Builds small trees of skill folders on disk and holds what the library lists for them against
 * exact expectations. `skillsOnDisk` takes a map of paths to contents and gives back `at`, which
 * turns such a path into a full one, and a library over those folders. The tests share no state,
 * so each can change or link its files freely. Order matters in the expected lists, because the
 * earlier of two skills with one name wins.
 */
import { symlinkSync, writeFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { lacks } from '../../../tests/lacks'
import { skillFile, skillsOnDisk } from '../skills.fixture'
import { listSkillFiles, safeSkillPath } from './skill-folder'
import { skillSlug } from './skill-library'

test('skills are found in every place, and of two with one name the first is used', () => {
  const { at, library } = skillsOnDisk({
    'skills/report/skill.md': '\uFEFF---\r\nName: Report\r\nDESCRIPTION: >\r\n  Weekly\r\n  report\r\n---\r\n',
    'skills/report/inner/SKILL.md': skillFile('inner'),
    'skills/report/node_modules/x.js': '',
    'skills/bare/SKILL.md': 'No front matter.',
    'skills/kit/b/SKILL.md': skillFile('b'),
    'skills/kit/deep/er/SKILL.md': skillFile('too deep'),
    'skills/.hidden/SKILL.md': skillFile('hidden'),
    'skills/.git/hooks/SKILL.md': skillFile('hook'),
    'home/.codex/skills/c/SKILL.md': skillFile('c'),
    'shop/.claude/skills/r/SKILL.md': skillFile('REPORT'),
    'app/skills/r/SKILL.md': skillFile('report'),
    'app/skills/talk/SKILL.md': skillFile('talk'),
  })
  // Own skills come first, then other applications', projects' and shipped ones. `REPORT` of the
  // shop meets `Report` without regard to case and is listed with a problem that names the
  // winner's folder, while the shipped `report` is dropped without a word. `kit` has no SKILL.md,
  // so it counts as a collection, one level deep: `kit/b` is found, `kit/deep/er` isn't. The
  // project `gone` doesn't exist and adds nothing.
  expect(library.listSkills({ others: true, off: ['tavrin:kit/b'] }, [at('shop'), at('gone')])).toMatchObject([
    { id: 'tavrin:.hidden' },
    { id: 'tavrin:bare', name: 'bare', problem: expect.stringContaining('description') },
    { id: 'tavrin:kit/b', enabled: false },
    { id: 'tavrin:report', name: 'Report', description: 'Weekly report', files: 1, enabled: true },
    { id: 'codex:c' },
    { id: 'project:shop/r', problem: expect.stringContaining(at('skills/report')) },
    { id: 'builtin:talk' },
  ])
  // Without `others` in the settings, the folders of other applications aren't looked at.
  expect(library.listSkills().map(({ source }) => source)).not.toContain('codex')
})

test('a skill in the encoding of an older editor is read as its author sees it', () => {
  const written = '---\nname: \xd6\xdc\xb1\xa8\ndescription: \xd0\xb4\xd6\xdc\xb1\xa8\n---\n'
  // `latin1` writes each escape as exactly one byte. As UTF-8 each would become two, and the file
  // would no longer be in the old encoding.
  const { library } = skillsOnDisk({ 'skills/weekly/SKILL.md': Buffer.from(written, 'latin1') })
  expect(library.listSkills()).toMatchObject([{ name: '周报', description: '写周报' }])
})

test.skipIf(lacks.links)("nothing leads out of a skill's folder, not a link either", () => {
  const { at, library } = skillsOnDisk({
    'private/key.md': skillFile('secret'),
    'shop/.claude/skills/a/SKILL.md': skillFile('a'),
    'shop/.claude/skills/a/ref/x.md': '',
    'shop/.claude/skills/b/.keep': '',
  })
  const dir = at('shop/.claude/skills/a')
  symlinkSync(at('private'), `${dir}/out`)
  symlinkSync('ref/x.md', `${dir}/in.md`)
  symlinkSync(at('private/key.md'), at('shop/.claude/skills/b/SKILL.md'))

  // `out/new.md` doesn't exist yet, but its parent is a link that leads outside, so it must be
  // refused before anything is written there.
  for (const path of ['', '.', '../b', 'ref/../..', '/etc/passwd', 'C:\\x', 'out/key.md', 'out/new.md', 'a\0b']) {
    expect(safeSkillPath(dir, path), path).toBeNull()
  }
  for (const path of ['./ref/x.md', 'ref\\x.md']) expect(safeSkillPath(dir, path)).toBe(`${dir}/ref/x.md`)
  expect(listSkillFiles(dir)).toEqual(['in.md', 'ref/x.md'])
  // `b` is missing because its SKILL.md links to a file outside its folder, which is checked for
  // skills of projects.
  expect(library.listSkills({}, [at('shop')]).map(({ name }) => name)).toEqual(['a'])
})

test('hostile skills of an open folder hold nothing up, and a changed one is read again', () => {
  // `open` is 15,600 characters of lines whose quote never closes, and `plain` a body of 240,000.
  // Five times `plain` is 1,200,000 bytes, above the limit of 1,048,576, so `vast` gets a problem
  // without being parsed.
  const [open, plain] = ['k: "x\n'.repeat(2600), 'x'.repeat(240_000)]
  const { at, library } = skillsOnDisk({
    ...Object.fromEntries(
      Array.from({ length: 40 }, (_, i) => [`shop/.claude/skills/${i}/SKILL.md`, skillFile(`${i}`, open, plain)]),
    ),
    'shop/.claude/skills/endless/SKILL.md': skillFile('endless', open.repeat(15)),
    'shop/.claude/skills/long/SKILL.md': skillFile('long', '', plain),
    'shop/.claude/skills/vast/SKILL.md': skillFile('vast', '', plain.repeat(5)),
  })
  // Leaves out the forty numbered skills whether they have a problem or not. `Number('long')` is
  // NaN, and NaN < 40 is false, so other names stay.
  const usable = () =>
    library.listSkills({}, [at('shop')]).flatMap(({ name, problem }) => (problem || Number(name) < 40 ? [] : name))
  // Processor time in microseconds, so 10e6 is ten seconds. Unlike the clock, it doesn't grow
  // while other processes run.
  const { user } = process.cpuUsage()
  expect(usable()).toEqual(['long'])
  expect(process.cpuUsage().user - user).toBeLessThan(10e6) // it was minutes
  writeFileSync(at('shop/.claude/skills/long/SKILL.md'), skillFile('longer'))
  expect(usable()).toEqual(['longer'])
})

// NFKD splits é into e and a mark, which is then removed. Of `../..` nothing is left, so the
// folder is named after the time.
test.each([
  ['Café  Menu_2 ', /^cafe-menu-2$/],
  ['写周报', /^写周报$/],
  ['../..', /^skill-\w+$/],
])('the folder of %j', (name, slug) => {
  expect(skillSlug(name)).toMatch(slug)
})
