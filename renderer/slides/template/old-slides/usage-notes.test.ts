/*
 * Feeds made-up slides to withoutUsageNotes: long ones whose heading explains the template must
 * go, in four languages, while talks and a short cover stay in their order.
 */
import { expect, test } from 'vitest'
import { sheet, words } from '../../../../shared/office/template.fixture'
import { withoutUsageNotes } from './usage-notes'

test('a slide that tells how to fill the template is none of its talks, and the cover of such notes is one as any other', () => {
  // The default text is 20 letters 20 times, so 400, past the 300 under which a slide stays.
  const slide = (heading: string, text = 'Owls hunt at night. '.repeat(20)) => ({
    xml: sheet('sld', [words(heading, [40, 40, 880, 60]), words(text, [40, 120, 880, 300])]),
  })
  const notes = ['How this template works', 'So arbeiten Sie mit dieser Vorlage', 'Utiliser ce modèle', '模板使用说明']
  const talks = ['How owls hunt', 'Using the night', 'Our rules for presentations', 'Template for a nest']
  expect(withoutUsageNotes(notes.map(heading => slide(heading)))).toEqual([])
  const kept = [...talks.map(heading => slide(heading)), slide('How this template works', 'Version 4')]
  expect(withoutUsageNotes(kept)).toEqual(kept)
})
