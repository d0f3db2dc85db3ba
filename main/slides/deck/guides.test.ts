/*
 * Reads the JSON example from each shipped guide through normalizeSlide and expects no errors and
 * no lost top-level field.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { normalizeSlide } from './slide'

const shipped = join(import.meta.dirname, '../../../skills')

test.each(readdirSync(shipped))('the example in the guide %s is a slide, of which no field is dropped', folder => {
  // A guide without such a block leaves an empty string, on which JSON.parse throws, so its test
  // fails.
  const [, example = ''] = /```json\n(.*?)```/s.exec(readFileSync(join(shipped, folder, 'SKILL.md'), 'utf8')) ?? []
  const written = JSON.parse(example)
  const errors: string[] = []
  const slide = normalizeSlide(written, 1, errors, String)
  expect(errors).toEqual([])
  expect(Object.keys(slide ?? {})).toEqual(expect.arrayContaining(Object.keys(written)))
})
