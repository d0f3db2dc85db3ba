/*
 * Holds the merged table against the area files themselves, so that an area missing from it fails
 * the test.
 */
import { expect, test } from 'vitest'
import { pageNews, pageRequests } from '.'

const areas = import.meta.glob<Record<string, object>>(['./*.ts', '!./index*.ts', '!./row.ts'], { eager: true })

test('every row of every area is in the table, and no method or channel is taken twice', () => {
  const methods = Object.values(areas).flatMap(Object.values).flatMap(Object.keys)
  // A name that two areas share is one key here but two in `methods`.
  expect(Object.keys({ ...pageRequests, ...pageNews }).sort()).toEqual(methods.sort())

  for (const table of [pageRequests, pageNews]) {
    const channels = Object.values(table).map(row => row.channel)
    expect(channels.filter((channel, place) => channels.indexOf(channel) !== place)).toEqual([])
  }
})
