import { type Language, setLanguage } from '../../../shared/texts/translate'
import { type SmallPicture, shrinkPicture } from './shrink-picture'

export interface ShrinkOrder {
  file: File
  language: Language
}

export type ShrinkAnswer = SmallPicture | { failure: string }

addEventListener('message', async ({ data: { file, language } }: MessageEvent<ShrinkOrder>) => {
  await setLanguage(language)
  try {
    const picture = await shrinkPicture(file)
    postMessage(picture, { transfer: [picture.bytes.buffer] })
  } catch (error) {
    postMessage({ failure: error instanceof Error ? error.message : String(error) } satisfies ShrinkAnswer)
  }
})
