/*
 * Feeds pairs of text fields, side by side and of one size, to the finder and counts the addresses
 * that it gives back.
 */
import { expect, test } from 'vitest'
import { sheet, words } from '../../../../../shared/office/template.fixture'
import { leavesOf, treeOf } from './leaves'
import { officeAddresses } from './office-addresses'

// "Phase 1" passes as a street and "2026 pilot" as a postcode, so the phases fail only because
// both codes start with a year. "1140 owls" has no street before it.
test.each([
  [2, 'Rotterdam|Maashaven 112|3081 Rotterdam', 'Gdynia|ul. Portowa 8|81-350 Gdynia'],
  [2, 'New York|1600 Barn Street|New York, NY 10001', 'York|12 Barn Road|York YO1 7HH'],
  [2, 'Antwerpen|Uilstraat 4, 2000 Antwerpen', 'Brussel|Uilstraat 9, 1000 Brussel'],
  [0, 'Ann Lee|Maashaven 112|3081 Rotterdam', 'Bo Reed|Maashaven 112|3081 Rotterdam'],
  [0, 'Phase 1|2026 pilot in two barns', 'Phase 2|2027 all barns'],
  [0, '1140 owls|in one year', '12000 mice|in two years'],
  [0, 'Rotterdam|Maashaven 112|3081 Rotterdam', 'Come to our barn'],
])('%i of these are the addresses of offices: %s / %s', (count, ...fields) => {
  const shapes = fields.map((field, i) =>
    words(field.replaceAll('|', '</a:t></a:r></a:p><a:p><a:r><a:t>'), [40 + 300 * i, 400, 280, 80]),
  )
  expect(officeAddresses(leavesOf(treeOf(sheet('sld', shapes))))).toHaveLength(count)
})
