import { expect, test } from 'vitest'
import { fitsWindows } from './tool-path'

test('names that Windows would hide or never let go of are told from others', () => {
  const good = ['Größen (neu).csv', '.gitignore', 'Console.txt', 'com.txt', 'null', 'a – b & Co.txt']
  const bad = ['Angebot: Schäfer.txt', 'Müller & Co.', 'Liste ', 'nul', 'AUX.txt', 'com1.tar.gz', 'Warum?.txt', 'a|b']
  expect([...good, ...bad].filter(fitsWindows)).toEqual(good)
})
