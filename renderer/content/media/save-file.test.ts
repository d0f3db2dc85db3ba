/*
 * Calls `saveFile` once for a cancelled and once for a failing copy, then compares the toasts.
 */
import { expect, test } from 'vitest'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState } from '../../state'
import { saveFile } from './save-file'

test('saving a copy says why it failed, and nothing when the user chose no place', async () => {
  fakeBridge({ saveAs: (src: string) => (src === 'cancelled' ? false : Promise.reject(new Error('disk full'))) })
  await saveFile('cancelled')
  await saveFile('large')
  // The array must match in length too, so the cancelled call left no toast.
  expect(getStoreState().toasts).toMatchObject([{ kind: 'error', text: '保存失败：disk full' }])
})
