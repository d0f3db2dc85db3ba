/*
 * Runs the skill tools against real files in a temporary folder, from what a turn is offered to
 * what a save leaves on disk. The first test goes through a whole chat and looks at the requests
 * sent; the others call the run functions directly with a library over that folder. The saving
 * tests pass an approver that records or answers the questions, so that they can compare what the
 * user is shown with what is then written.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import type { ApprovalRequest, FunctionTool, WriteApproval } from '../../shared/tools/tool'
import { startChat } from '../chat/engine.fixture'
import { skillFile, skillsOnDisk } from './skills.fixture'
import { skillTools } from './tools'
import { runReadSkillFile, runUseSkill } from './tools/read-skill'
import { runSaveSkill } from './tools/save-skill'
import { TurnSkills } from './turn-skills'

test('a turn hears of the skills it can use, and of shipped ones only with the slide tools', async () => {
  // One skill for each reason to be left out: "bare" has no description, "off" is switched off in
  // the settings below, and "talk" is a shipped one, which counts only when the question contains
  // "slides".
  const { at, library } = skillsOnDisk({
    'skills/bare/SKILL.md': 'No description.',
    'skills/off/SKILL.md': skillFile('off'),
    'app/skills/talk/SKILL.md': skillFile('talk'),
  })
  const families = [
    skillTools({ dataDir: at('data') }, new TurnSkills(library, ({ question }) => question.includes('slides'))),
  ]
  const chat = await startChat({ families, settings: { skills: { off: ['tavrin:off'] } } })
  // "Skills" matches the word that brings save_skill, but does not contain "slides", so the second
  // turn still has no skill to load.
  for (const words of ['Hello', 'Add this to my Skills', 'Make slides']) await chat.ask(words, { skills: true })

  // A request without tools may lack the field, hence the empty list. The match gives null, not an
  // empty list, when no line starts with "- ".
  const offers = chat.service.requests.map(({ body }) => ({
    tools: ((body.tools ?? []) as FunctionTool[]).map(tool => tool.function.name),
    listed: String(body.messages[0]?.content).match(/^- .*/gm),
  }))
  expect(offers).toEqual([
    { tools: [], listed: null },
    { tools: ['save_skill'], listed: null },
    { tools: ['use_skill', 'read_skill_file', 'save_skill'], listed: ['- talk: For talk.'] },
  ])
})

test('a skill is loaded with the list of its files, which can then be read', async () => {
  // The tools are parted by a full-width comma and one has a capital, yet they must come out as
  // "slides" and "video". The long text is one character over the limit of 60,000, and old.txt is
  // given as raw bytes to test the decoding.
  const { at, library } = skillsOnDisk({
    'skills/a/SKILL.md': skillFile('Report', 'tavrin-tools: Slides，video\n'),
    'skills/a/bin/run.sh': 'echo',
    'skills/a/logo.png': new Uint8Array([137, 0, 1]),
    'skills/a/long.txt': '字'.repeat(60_001),
    'skills/a/old.txt': Buffer.from('d7d6b7fbb1edc0efb5c4d6d0cec4', 'hex'),
  })
  const skills = library.listSkills()
  // The space and the small letter are meant: the name must still find "Report", and the result
  // carries the name as the skill has it.
  const loaded = await runUseSkill({ name: ' report' }, skills, false)
  expect(loaded).toMatchObject({ ok: true, tools: ['slides', 'video'], meta: { op: 'use', name: 'Report' } })
  expect(loaded.text).toContain(`<skill name="Report" folder="${at('skills/a')}">\n\nDo it.\n\n</skill>`)
  // The s flag lets the dot cross line breaks, as the notice stands in a later block. It appears
  // because run.sh counts as a script and commands are off.
  expect(loaded.text).toMatch(/- bin\/run\.sh \(4 B\)\n.*Running commands is switched off/s)
  expect((await runUseSkill({ name: 'Report' }, skills, true)).text).not.toContain('switched off')
  expect((await runUseSkill({ name: 'x' }, skills, true)).text).toContain('The skills are: Report.')

  // A folder and a binary file are answers too, so ok is true for them. Only a missing file and a
  // path that leaves the folder fail.
  for (const [path, ok, text] of [
    ['bin', true, /^bin\/ holds:\n- run\.sh \(4 B\)$/],
    ['logo.png', true, /is a binary file \(3 B\)/],
    ['long.txt', true, /^字{60000}\n…\(truncated: the first 60000 of 60001 characters\)$/],
    ['old.txt', true, /^字符表里的中文$/],
    ['gone.md', false, /there is no file/],
    ['../a.md', false, /is not a file in the skill's folder/],
  ] as const) {
    expect(await runReadSkillFile({ name: 'Report', path }, skills, 'ask')).toMatchObject({
      ok,
      text: expect.stringMatching(text),
    })
  }
})

const report = { name: 'report', description: 'Weekly.', instructions: 'Write.' }

// Mode "full" writes without asking, so its list of titles is empty while the file must change all
// the same.
test.each([
  ['ask', ['新建技能「report」', '修改技能「REPORT」']],
  ['auto', ['新建技能「report」', '修改技能「REPORT」']],
  ['full', []],
] as const)('in mode %s, saving and then changing a skill asks %j', async (mode, titles) => {
  const { at, library } = skillsOnDisk()
  const asked: ApprovalRequest[] = []
  // push returns the new length, which is at least 1, so this notes the request and says yes in
  // one go.
  const approver = { mode, backupDir: at('backups'), approve: async (one: ApprovalRequest) => asked.push(one) > 0 }
  await runSaveSkill(report, library, approver)
  // Only the case of the name differs, so this has to change the first skill and not make a
  // second. The file is still looked for in "skills/report".
  const shorter = { ...report, name: 'REPORT', instructions: 'Shorter.' }
  const { text } = await runSaveSkill(shorter, library, approver, { off: ['tavrin:report'] })
  expect(text).toContain('once they switch it on')
  expect(asked.map(({ title }) => title)).toEqual(titles)
  // With no requests, as in mode "full", every is true of the empty list.
  expect(asked.every(({ once }) => once)).toBe(true) // also after leave to write files
  expect(readFileSync(at('skills/report/SKILL.md'), 'utf8')).toContain('Shorter.')
})

test('nothing is written after a no or with a bad path, and the model hears of files left out', async () => {
  const { at, library } = skillsOnDisk()
  // Builds a save with empty files at these paths; `yes` is the user's answer.
  const save = (paths: string[], yes = true) =>
    runSaveSkill({ ...report, files: paths.map(path => ({ path, content: '' })) }, library, {
      mode: 'ask',
      backupDir: at('backups'),
      approve: async () => yes,
    })
  expect(await save([], false)).toMatchObject({ ok: false, denied: true })
  // The first two paths lead to SKILL.md itself, whatever their case or detours, and the third
  // leaves the folder. "fine" comes first to show that a good file isn't written before a bad one
  // is found.
  for (const path of ['./skill.md', 'a/../SKILL.md', '../b']) expect((await save(['fine', path])).ok).toBe(false)
  expect(existsSync(at('skills'))).toBe(false)

  // Files 0 to 19 fit within the limit of 20, so 20 and 21 must be named as left out.
  const { text } = await save(Array.from({ length: 22 }, (_, i) => `files/${i}.md`))
  expect(text).toMatch(/with 20 more files.*left out.*: files\/20\.md, files\/21\.md\.$/)
  expect(readdirSync(at('skills/report/files'))).toHaveLength(20)
})

test('the user’s own files in a skill are shown as they change, and copied before', async () => {
  // logo.txt has the name of a text but binary content, so its old lines can't be shown.
  const files = { 'prices.csv': 'a,1\nb,2\n', 'logo.txt': Uint8Array.of(137, 0, 1) }
  const own = Object.entries(files).map(([name, held]) => [`skills/report/${name}`, held])
  const { at, library } = skillsOnDisk({ 'skills/report/SKILL.md': skillFile('report'), ...Object.fromEntries(own) })
  const asked: ApprovalRequest[] = []
  const given = { ...report, files: Object.keys(files).map(path => ({ path, content: 'a,1\nb,3\n' })) }
  const save = (backupDir: string) =>
    runSaveSkill(given, library, { mode: 'ask', backupDir, approve: async question => asked.push(question) > 0 })

  // The backup folder is an existing file here. The user is still asked, which makes this request
  // the first in `asked`, and the failed copy must stop the save before its first write.
  expect((await save(at('skills/report/prices.csv'))).ok).toBe(false) // no folder: there can be no copy
  expect(readFileSync(at('skills/report/prices.csv'), 'utf8')).toBe(files['prices.csv'])
  expect((await save(at('backups'))).ok).toBe(true)
  const rows = (asked[1] as WriteApproval).diff?.map(({ t, s }) => t + s) ?? []
  expect(rows.slice(rows.indexOf('@prices.csv'))).toEqual([
    ...['@prices.csv', ' a,1', '-b,2', '+b,3', '@logo.txt'],
    ...['@…原来的内容（3 B）没法逐行比较', '+a,1', '+b,3'],
  ])
  const copies = readdirSync(at('backups'), { recursive: true, withFileTypes: true }).filter(one => one.isFile())
  // latin1 turns each byte into one character, so the bytes 137, 0, 1 can be compared as a string
  // without loss.
  const held = copies.map(({ parentPath, name }) => readFileSync(`${parentPath}/${name}`, 'latin1'))
  expect(held).toEqual(expect.arrayContaining([files['prices.csv'], '\x89\0\x01']))
})
