import { expect, onTestFinished, test } from 'vitest'
import { setLanguage } from '../../../shared/texts/translate'
import { aboutApp } from './about-app'

test('every page and setting that the model names is called so on the screen', async () => {
  onTestFinished(() => setLanguage('zh'))
  await setLanguage('en')
  expect(aboutApp()).not.toMatch(/\p{Script=Han}/u) // a name that is no text of ours stays Chinese
})
