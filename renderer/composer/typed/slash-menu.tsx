import { type RefObject, useEffect, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { SavedWorkflow } from '../../../shared/workflows'
import { currentFolders, getStoreState, hasWorkflows, ipcClient, slashCommands, useStore } from '../../state'
import { focusText, writeText } from '../field/write-text'
import { TypedMenu } from './TypedMenu'
import { useTypedList } from './typed-list'
import './slash-menu.css'

/** Something that a message can begin with. */
export interface SlashItem {
  name: string
  desc: string
  /** Where a workflow comes from; commands have none. */
  source?: SavedWorkflow['source']
  /** What a command that needs no more words does. */
  open?(): void
}

interface SlashMenuOptions {
  field: RefObject<HTMLTextAreaElement | null>
  text: string
  /** Null while the field has no focus or something is selected. */
  caret: number | null
}

/** After a "/" at the start of the text the commands, and the workflows that can be run by name. */
export function useSlashMenu({ field, text, caret }: SlashMenuOptions) {
  const workflowsOn = useStore(hasWorkflows)
  const [dismissed, setDismissed] = useState(false)
  const starts = text.startsWith('/')
  if (!starts && dismissed) setDismissed(false)
  const typed = starts && !dismissed && caret ? text.slice(1, caret) : null
  const open = typed !== null && !/\s/.test(typed)
  const workflows = useSavedWorkflows(workflowsOn, open)
  const rows = open ? slashItems(typed, workflowsOn, workflows) : []

  const pick = (item: SlashItem) => {
    if (!field.current) return
    const rest = text.slice(caret ?? 0).trimStart() // the slash may have been put before a finished text
    focusText(field.current)
    writeText(field.current, item.open ? rest : `/${item.name} ${rest}`)
    focusText(field.current)
    item.open?.()
  }
  const list = useTypedList({
    place: open ? 0 : null,
    rows,
    onPick: pick,
    onDismiss: () => setDismissed(true),
    leavesEnter: ({ name }) => text === `/${name}`, // complete: it is sent instead of filled in again
  })
  const menu = open && (
    <TypedMenu
      className="slash-menu"
      field={field}
      at={0}
      label={translate('命令')}
      head={translate('命令和工作流')}
      foot={translate('↑↓ 选择 · Enter 填入 · Esc 关闭')}
      rows={rows}
      list={list}
      onPick={pick}
      none={<p className="typed-none">{translate('没有对得上的命令')}</p>}
    >
      {({ name, desc, source }) => (
        <>
          <span className="slash-text">
            <b>/{name}</b>
            <small className="ell">{desc}</small>
          </span>
          {source && <span className="tag">{translate(sourceNames[source])}</span>}
        </>
      )}
    </TypedMenu>
  )
  const command = /^\/(\S+)\s/.exec(text)?.[1]
  const asksWorkflow = workflowsOn && workflows.some(({ name }) => name === command)
  return { menu, onKeyDown: list.onKeyDown, asksWorkflow }
}

const sourceNames: Record<SavedWorkflow['source'], string> = {
  bundled: '自带',
  project: '项目',
  claude: 'Claude Code',
  tavrin: '我的',
}

/** What the menu lists. Names that begin with what is typed come before those that only hold it. */
function slashItems(typed: string, workflowsOn: boolean, workflows: SavedWorkflow[]): SlashItem[] {
  const all: SlashItem[] = [
    ...slashCommands
      .filter(({ forWorkflows }) => workflowsOn || !forWorkflows)
      .map(({ about, ...command }) => ({ ...command, desc: about() })),
    ...(workflowsOn ? workflows : []).map(({ name, shown, description, source }) => ({
      name,
      desc: shown || description,
      source,
    })),
  ]
  const wanted = typed.toLowerCase()
  const at = (item: SlashItem) => item.name.toLowerCase().indexOf(wanted)
  return [...all.filter(item => at(item) === 0), ...all.filter(item => at(item) > 0)]
}

/** The workflows of the open folders and the user's own, read again whenever the menu opens. */
function useSavedWorkflows(on: boolean, open: boolean): SavedWorkflow[] {
  const [workflows, setWorkflows] = useState<SavedWorkflow[]>([])
  useEffect(() => {
    if (!on || !open) return
    ipcClient.workflowSaved(currentFolders(getStoreState())).then(
      list => setWorkflows(list.filter(({ problem }) => !problem)),
      () => {}, // the last list stays
    )
  }, [on, open])
  return workflows
}
