import { mkdirSync } from 'node:fs'
import { basename, join } from 'node:path'
import type { Page } from 'playwright-core'
import type { Settings } from '../shared/settings/settings'
import { settingsDefaults } from '../shared/settings/settings'
import { setLanguage, translate } from '../shared/texts/translate'
import { demoAnswer } from './demo/topics'
import { accessibilityFindings } from './program/accessibility'
import { startProgram } from './program/program'
import { answerEnded, attach, say } from './program/user'
import { startModelService } from './services/model'

/** What a step can do. `npm run shots -- "say 表格" "shot table" "click 新对话" "press Control+,"`; texts to click are Chinese. */
const steps: Record<string, (page: Page, value: string) => Promise<void>> = {
  async say(page, text) {
    await say(page, text)
    await page.waitForTimeout(300)
    await answerEnded(page)
  },
  click: (page, target) =>
    page
      .locator(/^[.[#]/.test(target) ? target : `text="${translate(target)}"`)
      .first()
      .click(),
  press: (page, key) => page.keyboard.press(key),
  type: (page, text) => page.keyboard.type(text),
  async attach(page, paths) {
    for (const path of paths.split(' ')) await attach(page, path)
  },
  wait: (page, ms) => page.waitForTimeout(Number(ms)),
}

const looks = {
  sizes: [
    { width: 1240, height: 820 },
    { width: 820, height: 540 },
  ],
  themes: ['light', 'dark'] as const,
  languages: ['zh', 'en'] as const,
}

/**
 * Carries out the steps in the real program and writes pictures to out/shots: at every `shot NAME`, and at the end; each
 * in both sizes and themes, and once more for the other language. What axe-core finds in a picture is printed.
 */
export async function main(args: string[]): Promise<void> {
  const folder = join(import.meta.dirname, '../out/shots')
  mkdirSync(folder, { recursive: true })
  for (const language of looks.languages) {
    await setLanguage(language)
    const service = await startModelService({ answer: demoAnswer, withMedia: true })
    const settings: Partial<Settings> = {
      ...service.settings,
      language,
      onboarded: true,
      introSeen: true,
      memory: { ...settingsDefaults.memory, auto: false },
    }
    const program = await startProgram({ settings, visible: true })
    try {
      for (const step of [...args, 'shot end']) {
        const [word = '', ...rest] = step.split(' ')
        const value = rest.join(' ')
        if (word === 'shot') await pictures(program.page, join(folder, `${value || 'shot'}-${language}`))
        else if (steps[word]) await steps[word](program.page, value)
        else throw new Error(`Unknown step "${word}": ${Object.keys(steps).join(', ')} or shot`)
      }
    } finally {
      await program.stop()
      service.stop()
    }
  }
  console.log(folder)
}

async function pictures(page: Page, path: string): Promise<void> {
  const before = page.viewportSize() ?? looks.sizes[0]
  const findings = new Set<string>()
  for (const theme of looks.themes) {
    await page.emulateMedia({ colorScheme: theme })
    for (const size of looks.sizes) {
      await page.setViewportSize(size)
      await page.waitForTimeout(700) // until everything has settled
      await page.screenshot({ path: `${path}-${theme}-${size.width}.png` })
      for (const finding of await accessibilityFindings(page)) findings.add(finding)
    }
  }
  console.log([`${basename(path)}: axe-core finds ${findings.size || 'nothing'}`, ...findings].join('\n  '))
  await page.emulateMedia({ colorScheme: 'light' })
  if (before) await page.setViewportSize(before)
}
