/*
 * Switches the language while a new chat is still a draft, then loads a second page over the same
 * stored state and sends the first message from there.
 */
import { expect, test } from 'vitest'
import { loadPage, pass, practice, startPractice } from '../page.fixture'

startPractice({ language: 'zh' })

test('a chat that has not begun is as incognito in another language, with all else that was picked for it', async () => {
  const project = { name: 'Lake', color: '#000', instructions: '', modelRef: null, createdAt: 1 }
  const folders = ['/lake']
  practice.settings = {
    ...practice.settings,
    projects: [{ id: 'lake', folders, ...project }],
    workspace: { ...practice.settings.workspace, folders },
  }
  const page = await loadPage()
  page.newChat('lake')
  page.setNoMemory(true)
  page.setResearch(true)
  const switched = page.switchUiLanguage('en')
  // Longer than the 280 milliseconds that switchUiLanguage waits before it stores the draft.
  await pass(1000)
  await switched

  const again = await loadPage()
  await again.sendMessage('Between us')
  await pass()
  const [chat] = practice.disk.values()
  expect(chat).toMatchObject({ noMemory: true, research: true, projectId: 'lake', folders })
  // The second page has taken the stored draft and removed it, so a later load can't bring it
  // back.
  expect(sessionStorage).toHaveLength(0)
})
