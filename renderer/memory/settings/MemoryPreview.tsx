/*
 * Shows the block of memory text that goes to a model, in the form for online or for local models.
 * The text is made by the main process and asked for again when the reader, the memory or its
 * settings change.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { ItemCard } from '../../kit/forms/ItemCard'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { ShowIcon } from '../../kit/icons'
import { flushSettings, ipcClient, useStore } from '../../state'

/** What a model is told of the user, word for word. */
export function MemoryPreview() {
  const [open, setOpen] = useState(false)
  return (
    <SettingsSection>
      <ItemCard icon={<ShowIcon />} name={translate('看看模型收到的记忆')} open={open} onToggle={() => setOpen(!open)}>
        <Block />
      </ItemCard>
    </SettingsSection>
  )
}

function Block() {
  const [reader, setReader] = useState<'online' | 'local'>('online')
  // One string stands for both values, so it is compared by content: a new settings object with
  // the same memory fields leaves it equal and causes no new reading.
  const revision = useStore(({ memoryRev, settings }) => JSON.stringify([memoryRev, settings?.memory]))
  const text = useLoaded(() => readBlock(reader === 'local'), reader, revision).value
  // Undefined text is still on its way and shows no box. An empty text is an answer and gets a
  // sentence of its own.
  return (
    <div className="memory-preview">
      <span className="memory-hint">
        {translate('每次提问时，下面这段内容会附在系统提示里发给模型。本地模型的上下文短，只附精简版。')}
      </span>
      <SegmentedControl
        value={reader}
        options={[
          { value: 'online', label: translate('云端模型') },
          { value: 'local', label: translate('本地模型') },
        ]}
        onChange={setReader}
      />
      {text !== undefined && <pre>{text || translate('（目前不会附带任何记忆内容）')}</pre>}
    </div>
  )
}

/** The main process makes it from its own settings, which follow ours a moment later. */
function readBlock(local: boolean): Promise<string> {
  // The order matters: the preview is asked for only after the flush is done. A failure of either
  // step ends as an empty text, so the caller has no rejection to handle.
  return flushSettings()
    .then(() => ipcClient.memoryPreview(local))
    .catch(() => '')
}
