/*
 * Reads the skills in the program's own folder as the library does and checks that each is usable
 * and names the slide tools.
 */
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readSkillFile } from './disk/skill-file'
import { SkillLibrary } from './disk/skill-library'

const skills = new SkillLibrary({ own: '', home: '', builtin: join(import.meta.dirname, '../../skills') }).listSkills()

test('the guides that we ship can be used, bring the slide tools, and point only to each other', () => {
  const names = skills.map(({ name }) => name)
  expect(names).toEqual(['基金答辩', '论文精读', '照参考复刻', '科研汇报', '开题答辩'])
  for (const { file, problem, description } of skills) {
    expect([problem, readSkillFile(file)?.tools]).toEqual([undefined, ['slides']])
    // Takes each name between 「 and 」 in a description. One without such names gives an empty
    // list, which passes.
    expect(names).toEqual(expect.arrayContaining(description.match(/(?<=「).*?(?=」)/g) ?? []))
  }
})
