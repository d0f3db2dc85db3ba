/*
 * Shows the offline speech models, each with its download or its actions, and below them the ways
 * to add more. The state comes in from above, and a choice goes back through onUse, so nothing is
 * kept here.
 */
import type { SttState } from '../../../shared/speech/offline-models'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { Button } from '../../kit/Button'
import { FolderIcon } from '../../kit/icons'
import { ipcClient, showFailure, showToast } from '../../state'
import { SpeechModelRow } from './SpeechModelRow'

interface SpeechModelListProps {
  speech: SttState
  selected: string
  onUse(id: string): void
}

/** The catalogue, then the models that the user has brought. */
export function SpeechModelList({ speech, selected, onUse }: SpeechModelListProps) {
  const { engine, catalog, models, preparing, jobs } = speech
  // An imported model is selected at once. Without one, the choice stays as it is.
  const importModel = async () => {
    const model = await ipcClient.sttImport()
    if (!model) return
    showToast(translate('已添加「{0}」', model.name))
    onUse(model.id)
  }
  // A catalogue model that has been downloaded is in both lists but gets one row, in its catalogue
  // place: a, b and b, c give a, b, c. The row then receives both its entry and its model.
  const ids = new Set([...catalog, ...models].map(({ id }) => id))
  return (
    <div className="speech-models">
      {!engine && (
        <p className="voice-warn">
          {translate('离线识别程序不在这台电脑上，暂时用不了。先选别的识别服务，或者重新安装 Tavrin。')}
        </p>
      )}
      <ul>
        {[...ids].map(id => (
          <SpeechModelRow
            key={id}
            id={id}
            entry={catalog.find(entry => entry.id === id)}
            model={models.find(model => model.id === id)}
            job={jobs[id]}
            preparing={preparing.includes(id)}
            selected={id === selected}
            onUse={() => onUse(id)}
          />
        ))}
      </ul>
      <div className="speech-models-foot">
        <ActionButton action={importModel}>{translate('导入模型文件夹…')}</ActionButton>
        <Button size="sm" variant="ghost" onClick={() => ipcClient.sttReveal().catch(showFailure)}>
          <FolderIcon />
          {translate('打开模型所在的文件夹')}
        </Button>
        <p>{translate('也可以用别的 sherpa-onnx 离线识别模型：解压后选它的文件夹')}</p>
      </div>
    </div>
  )
}
