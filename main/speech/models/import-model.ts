import { createHash } from 'node:crypto'
import { basename } from 'node:path'
import { messageOf } from '../../../shared/basics/values'
import type { SpeechModel, SpeechModelKind } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { detectModelFiles } from './model-files'

/**
 * The model in a folder of the user's. It counts once `tryOut` has run it, which also tells a kind that the files leave
 * open. Rejects with a text for the user.
 */
export async function importSpeechModel(
  dir: string,
  tryOut: (model: SpeechModel) => Promise<unknown>,
): Promise<SpeechModel> {
  const found = await detectModelFiles(dir)
  if (!found) {
    throw new Error(
      translate('这个文件夹里没找到模型：需要 tokens.txt 和 .onnx 模型文件（sherpa-onnx 的离线识别模型）'),
    )
  }
  const id = `import-${createHash('md5').update(dir).digest('hex').slice(0, 8)}`
  const kinds: SpeechModelKind[] = found.kind ? [found.kind] : ['sense-voice', 'paraformer']
  let trouble = ''
  for (const kind of kinds) {
    const model: SpeechModel = { ...found, id, name: basename(dir), kind, dir, source: 'import' }
    try {
      await tryOut(model)
      return model
    } catch (error) {
      trouble = messageOf(error)
    }
  }
  throw new Error(translate('这个模型用不了：{0}', trouble))
}
