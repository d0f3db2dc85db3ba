/*
 * Runs the whole settings page against a fake bridge and checks two things that span several
 * steps. One is that edits in the form and edits in the file are merged before saving. The other
 * is that the off switch of a deleted skill does not pass to a later one with the same id.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import type { Skill } from '../../../shared/skills'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../../state'
import { SkillsSettingsPage } from './SkillsSettingsPage'

afterEach(cleanup)

/**
 * The async act lets the promises that a click starts settle before the test goes on.
 */
const press = (name: string | RegExp) => act(async () => fireEvent.click(screen.getByRole('button', { name })))

const report: Skill = {
  id: 'tavrin:report',
  name: 'report',
  description: 'Writes it.',
  dir: '/skills/report',
  source: 'tavrin',
  enabled: false,
  files: 0,
}

test('what the user writes into the open skill’s file meanwhile is not taken back by saving', async () => {
  const main = fakeBridge({
    // A new object for each listing, as the editor reads the file again only when its skill prop
    // changes.
    skills: () => [{ ...report }],
    readSkill: () => ({ ...report, body: 'Old.' }),
    saveSkill: () => report,
  })
  await act(async () => render(<SkillsSettingsPage />))
  await press(/^report/)
  fireEvent.change(screen.getByLabelText('名称'), { target: { value: 'weekly' } })
  // Each focus reloads the list. The first read brings a new body and keeps the typed name; the
  // second finds nothing and must leave both.
  for (const read of [{ ...report, body: 'By hand.' }, null]) {
    Object.assign(main.answers, { readSkill: () => read })
    await act(async () => fireEvent.focus(window))
  }
  await press('保存')
  expect(main.callsOf('saveSkill')).toMatchObject([[{ name: 'weekly', body: 'By hand.' }]])
})

test('a skill that is made or imported again after its deletion is not switched off like the old one', async () => {
  const { callsOf } = fakeBridge({
    skills: () => [report],
    readSkill: () => null,
    deleteSkill: () => true,
    importSkills: () => ({ added: [report], taken: [], errors: [] }),
  })
  // The second id belongs to another skill, whose switch must survive.
  const switchOff = () =>
    setStoreState(() => ({ settings: { ...settingsDefaults, skills: { off: ['codex:other', report.id] } } }))
  switchOff()
  await act(async () => render(<SkillsSettingsPage />))
  await press(/^report/)
  await press('删除')
  // Answers the question that deleteSkill is waiting on.
  await act(async () => getStoreState().confirm?.resolve(true))
  expect(callsOf('deleteSkill')).toEqual([[report.id]])
  expect(getStoreState().settings?.skills).toEqual({ off: ['codex:other'] })

  switchOff() // it was deleted on disk
  await press('导入')
  expect(getStoreState().settings?.skills).toEqual({ off: ['codex:other'] })
})
