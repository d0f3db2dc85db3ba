/*
 * Tests the folder chip and the store's folder actions against the real store, with a fake bridge
 * answering for the main process. The first test presses the chip and its menu as a user would.
 * The second calls the actions directly and changes the shown chat while they are still waiting.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { allowDroppedFolders, chooseFolders, getStoreState, setStoreState } from '../../state'
import { FolderChip } from './FolderChip'

afterEach(cleanup)

test('the first press asks for a folder; later ones open and close folders for the conversation', async () => {
  // pickFolders reads this variable at each call, so assigning it later changes what the next
  // press gets. While it is empty, the press must leave the menu closed.
  let picked: string[] = []
  const main = fakeBridge({ pickFolders: () => picked })
  // The draft names a folder that the settings don't allow, so after two are picked the chip must
  // say 2 and not 3.
  setStoreState(() => ({ settings: settingsDefaults, currentId: null, draftFolders: ['/gone'] }))
  render(<FolderChip />)
  const chip = screen.getByRole('button')
  // The press handler waits for the picker, so act has to be awaited too; otherwise the checks
  // would run before the menu has opened.
  const press = () => act(async () => void fireEvent.click(chip))
  await press()
  expect(document.querySelector('.folder-pop')).toBeNull()

  picked = ['/home/me/thesis', '/home/me/notes']
  await press()
  expect(chip.textContent).toBe('2 个文件夹')
  fireEvent.click(screen.getByRole('menuitemcheckbox', { name: /notes/ }))
  expect(chip.textContent).toBe('thesis')
  expect(getStoreState().draftFolders).toEqual(['/home/me/thesis'])
  fireEvent.click(screen.getByText('不需要审批'))
  // The patch holds only the mode, and the allowed folders must survive it.
  expect(getStoreState().settings?.workspace).toMatchObject({ mode: 'full', folders: picked })

  const chat = {
    id: 'chat',
    title: '',
    createdAt: 0,
    updatedAt: 0,
    folders: picked,
    messages: [],
    modelRef: { providerId: 'p', model: 'm' },
  }
  // From here a begun chat is shown. Its own folders go before the draft's, so both are ticked
  // again, and taking thesis away leaves notes.
  act(() => setStoreState(() => ({ currentId: 'chat', cache: { chat } })))
  fireEvent.click(screen.getByRole('menuitemcheckbox', { name: /thesis/ }))
  expect(main.callsOf('chatFolders')).toEqual([['chat', ['/home/me/notes']]]) // an answer may be working there
})

test('a folder opens in the chat that it was picked or dropped for, not in the one that is shown by then', async () => {
  const chat = { title: '', createdAt: 0, updatedAt: 0, folders: [], messages: [], modelRef: null as never }
  const show = (currentId: string | null) => setStoreState(() => ({ currentId }))
  // Another chat comes to the front while the picker is open, and only then does it answer.
  const pickFolders = () => {
    show('other')
    return ['/picked']
  }
  fakeBridge({ pickFolders })
  const cache = { chat: { ...chat, id: 'chat' }, other: { ...chat, id: 'other' } }
  setStoreState(() => ({ settings: settingsDefaults, cache, draftFolders: [] }))
  // Runs once for a begun chat and once for null, the chat that has not begun, whose folders are
  // the draft's.
  for (const id of ['chat', null]) {
    show(id)
    await chooseFolders()
    show(id)
    const dropped = allowDroppedFolders([`/dropped/${id}`])
    show('other')
    // Dropped folders wait for a confirmation, which is given only after the switch to the other
    // chat.
    getStoreState().confirm?.resolve(true)
    await dropped
  }
  const { cache: now, draftFolders } = getStoreState()
  expect(now.other?.folders).toEqual([])
  expect([now.chat?.folders, draftFolders]).toEqual([
    ['/picked', '/dropped/chat'],
    ['/picked', '/dropped/null'],
  ])
})
