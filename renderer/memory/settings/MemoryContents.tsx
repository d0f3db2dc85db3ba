/*
 * Lists the remembered files as cards, with a row to add a fact and buttons to learn, tidy, open
 * the folder or clear everything. The files come from the parent, and nothing here alters that
 * list. Each change goes to the main process through `changeMemory`, which asks for the views to
 * be read again, and new files then arrive as props.
 */
import { useState } from 'react'
import { type MemoryFile, preferencesPath, profilePath } from '../../../shared/memory'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { ItemBar, ItemNote } from '../../kit/forms/ItemCard'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { IconButton } from '../../kit/IconButton'
import { DeleteIcon, FolderIcon, LearningIcon, SummaryIcon } from '../../kit/icons'
import { ipcClient, showToast, useStore } from '../../state'
import { changeMemory } from '../change-memory'
import { memoryFileLabel } from '../labels'
import { clearMemory, learnByHand, revealMemory, tidyByHand } from './by-hand'
import { MemoryFileCard } from './MemoryFileCard'

/** All that is remembered, file by file. */
export function MemoryContents({ files }: { files: MemoryFile[] }) {
  // Counts lines, not files. With files that hold no lines the sum is 0, so tidying is disabled,
  // yet clearing is still offered because a file is there.
  const facts = files.reduce((sum, { lines }) => sum + lines, 0)
  return (
    <SettingsSection
      title={facts > 0 ? translate('记住的内容 · {0} 条', facts) : translate('记住的内容')}
      actions={<Actions hasFacts={facts > 0} />}
    >
      <AddRow />
      {files.map(file => (
        <MemoryFileCard key={file.path} file={file} />
      ))}
      {files.length === 0 ? (
        <ItemNote>{translate('还没有记住任何东西。和 Tavrin 聊聊你自己，或者直接说「记住……」。')}</ItemNote>
      ) : (
        <ItemBar>
          <Button size="sm" variant="danger" onClick={() => void clearMemory()}>
            <DeleteIcon />
            {translate('清空全部记忆')}
          </Button>
        </ItemBar>
      )}
    </SettingsSection>
  )
}

function Actions({ hasFacts }: { hasFacts: boolean }) {
  // Undefined while the settings are not loaded, which disables both model buttons just as false
  // does.
  const enabled = useStore(state => state.settings?.memory.enabled)
  const tidying = useStore(state => state.tidying)
  const [progress, setProgress] = useState('')
  // `done` counts finished chats, so 3 of 10 shows as 4/10, the one being read. At 10 of 10 the
  // text becomes empty, and the empty text is what ends the loading state of the button.
  const learn = () =>
    learnByHand((done, of) => setProgress(done < of ? translate('正在学习 {0}/{1}', done + 1, of) : ''))
  return (
    <>
      <Button size="sm" variant="ghost" disabled={!enabled} loading={progress !== ''} onClick={() => void learn()}>
        {!progress && <LearningIcon />}
        {progress || translate('从最近的对话中学习')}
      </Button>
      <Button
        size="sm"
        variant="ghost"
        disabled={!enabled || !hasFacts}
        loading={tidying}
        data-tip={translate('合并重复的、去掉过时的、把重要的放前面')}
        onClick={() => void tidyByHand()}
      >
        {!tidying && <SummaryIcon />}
        {tidying ? translate('正在整理…') : translate('整理记忆@@do')}
      </Button>
      <IconButton tip={translate('打开记忆文件夹')} onClick={() => void revealMemory()}>
        <FolderIcon />
      </IconButton>
    </>
  )
}

function AddRow() {
  const [path, setPath] = useState<string>(preferencesPath)
  const [text, setText] = useState('')
  // Blank input gives an empty string. Both the button and the Enter key test for it, since a
  // disabled button does not stop Enter in the field.
  const fact = text.trim()
  const example =
    path === profilePath
      ? translate('添加一条，例如：我是电子工程专业的博士生')
      : translate('添加一条，例如：回答先给结论，再展开')
  // Works with the path and text of the render in which it was called, even if the user switches
  // the file or types on while it waits.
  const add = () =>
    changeMemory(async () => {
      // A falsy answer means that the fact was known already, which is no failure, so the field is
      // emptied then too. If the call throws, the lines below are skipped and the text stays for
      // another try.
      if (await ipcClient.memoryAdd(path, fact)) showToast(translate('已记住'), 'success')
      else showToast(translate('这条已经记着了'))
      setText(now => (now === text ? '' : now)) // the next one may have been begun
    })
  return (
    <div className="s-row memory-add">
      <TextInput
        value={text}
        placeholder={example}
        aria-label={example}
        onChange={setText}
        onEnter={() => fact && add()}
      />
      <SegmentedControl
        value={path}
        options={[preferencesPath, profilePath].map(value => ({ value, label: memoryFileLabel(value) }))}
        onChange={setPath}
      />
      <Button disabled={!fact} onClick={() => void add()}>
        {translate('添加')}
      </Button>
    </div>
  )
}
