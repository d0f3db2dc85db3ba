/*
 * Hands `nameInArchive` names with wrongly read bytes and expects readable ones.
 */
import { expect, test } from 'vitest'
import { nameInArchive } from './older-encoding'

// The last row has "öß", two high bytes together, so it is decoded again and must come back
// unchanged.
test.each([
  ['the DOS letters of Windows and 7-Zip', 'Gr\x94\xe1e/\x9abersicht M\x81ller.csv', 'Größe/Übersicht Müller.csv'],
  ['Chinese Windows', '\xc4\xe3\xba\xc3.txt', '你好.txt'],
  ['UTF-8 that nobody calls so', 'Gr\xc3\xb6\xc3\x9fe.txt', 'Größe.txt'],
  ['UTF-8', 'An\xe1lisis Größe.txt', 'Análisis Größe.txt'],
])('names in archives are read in %s', (_, stored, name) => {
  expect(nameInArchive(stored)).toBe(name)
})
