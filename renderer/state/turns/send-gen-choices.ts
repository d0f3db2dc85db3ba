import type { GenParams } from '../../../shared/generation'
import { translate } from '../../../shared/texts/translate'
import { getStoreState } from '../renderer-store'
import { sendMessage } from './send-message'

/** Sends the settings that the user picked on a question's card, as a message in words. */
export async function sendGenChoices(values: GenParams, convId = getStoreState().currentId): Promise<boolean> {
  const { resolution, ratio, duration } = values
  if (convId === null || getStoreState().streaming[convId]) return false
  const words = [
    resolution,
    ratio === 'adaptive' ? translate('跟随图片比例') : ratio,
    duration && translate('{0} 秒', duration),
  ]
  return sendMessage(words.filter(Boolean).join(' · '), [], convId, { genValues: values })
}
