/** What a user does in the main window, again and again. */
import type { Page } from 'playwright-core'

/** Sends a message. Several steps of a script wait for each other. */
export async function say(page: Page, ...steps: string[]): Promise<void> {
  await page.locator('.composer textarea').fill(steps.join(' #then '))
  await page.keyboard.press('Enter')
}

/** Waits until nothing is being written any more. */
export async function answerEnded(page: Page): Promise<void> {
  await page.locator('.composer .stop').waitFor({ state: 'detached' })
}

/** Waits for the answer that ends with just these words. Its tools may take long on a busy machine. */
export async function answerEndsWith(page: Page, words: string): Promise<void> {
  await page.locator('.thread').getByText(words, { exact: true }).waitFor({ timeout: 60_000 })
  await answerEnded(page)
}

export async function startChat(page: Page): Promise<void> {
  await page.keyboard.press('Control+n')
  await page.locator('.stage.empty').waitFor()
}

export async function openNewestChat(page: Page): Promise<void> {
  await page.locator('.sidebar .conv-open').first().click()
}

export async function openSettingsTab(page: Page, name: string): Promise<void> {
  if (!(await page.locator('.modal-root.in > .settings').isVisible())) await page.keyboard.press('Control+,')
  await page.getByRole('tab', { name, exact: true }).click()
}

/** New chats work in this folder, which the settings have to allow. */
export async function workIn(page: Page, folder: string): Promise<void> {
  await page.evaluate(path => localStorage.setItem('zivel.folders', JSON.stringify([path])), folder)
  await page.reload()
}

/** Attaches a file through the system's dialog, and waits until it has been read. */
export async function attach(
  page: Page,
  file: string | { name: string; mimeType: string; buffer: Buffer },
): Promise<void> {
  const chips = page.locator('.composer .chip.ready:not(.leaving)')
  const before = await chips.count()
  const chooser = page.waitForEvent('filechooser')
  await page.locator('.bar-left .icon-btn').first().click()
  await (await chooser).setFiles(file)
  await chips.nth(before).waitFor()
}

/** Pastes a file into the message box. */
export async function pasteFile(page: Page, name: string, bytes: Uint8Array, type = ''): Promise<void> {
  await page.locator('.composer textarea').evaluate(
    (field, file) => {
      const clipboardData = new DataTransfer()
      clipboardData.items.add(new File([new Uint8Array(file.bytes)], file.name, { type: file.type }))
      field.dispatchEvent(new ClipboardEvent('paste', { clipboardData, bubbles: true, cancelable: true }))
    },
    { name, type, bytes: [...bytes] },
  )
}
