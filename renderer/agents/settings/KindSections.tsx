/*
 * Loads the kinds of sub-agent once and splits them by source into sections of cards, with a form
 * for a new kind among the user's own. A single `opened` key is shared by the cards and that form,
 * so opening one closes the other. Saving or deleting in a card, or saving the new form, loads the
 * list again; so does the switch for the kinds from the home folder, once its setting has been
 * flushed.
 */
import { useState } from 'react'
import type { AgentKindEntry } from '../../../shared/agents'
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { ItemBar, ItemNote, NewItem } from '../../kit/forms/ItemCard'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { AddIcon, FolderIcon } from '../../kit/icons'
import { flushSettings, ipcClient } from '../../state'
import { AgentKindCard } from './AgentKindCard'
import { AgentKindEditor } from './AgentKindEditor'
import { changeAgentSettings, useAgentSettings, useFolderList } from './agent-settings'

/**
 * Can't clash with the key of a card, since those contain a colon, as in "tavrin:" and a file.
 */
const newKind = 'new'

/** The kinds of sub-agent by where they come from. One card is open at a time, or the form for a new kind. */
export function KindSections() {
  const { claude } = useAgentSettings()
  // Until the list arrives `kinds` is empty of a value, and the sections show a placeholder or
  // hold back their "none yet" notes.
  const [kinds, reload] = useFolderList(ipcClient.agentKinds)
  const [opened, setOpened] = useState<string | null>(null)
  const toggle = (key: string) => setOpened(open => (open === key ? null : key))
  // Unlike toggle, this leaves another key alone. If the user opens a card while a new kind is
  // being saved, the end of that save doesn't shut the card.
  const close = (key: string) => setOpened(open => (open === key ? null : open))

  const cardsOf = (source: AgentKindEntry['source']) =>
    (kinds ?? [])
      .filter(kind => kind.source === source)
      .map(kind => {
        // The file comes before the name because two kinds may share a name; those without a file
        // fall back to it.
        const key = `${source}:${kind.file ?? kind.name}`
        return (
          <AgentKindCard key={key} kind={kind} open={opened === key} onToggle={() => toggle(key)} onChanged={reload} />
        )
      })
  const [own, ofProject, ofHome] = [cardsOf('tavrin'), cardsOf('project'), cardsOf('claude')]

  const allowHomeKinds = (on: boolean) => {
    changeAgentSettings({ claude: on })
    // Loading must wait for the flush, or the list would still follow the old setting. It is
    // loaded again even if the flush fails, so the cards show what the main process really uses.
    void flushSettings().then(reload, reload) // the main process lists by the settings that it has
  }
  // The 'fork' card is written by hand beside the listed built-in kinds, and waits for the list so
  // that they appear together.
  return (
    <>
      <SettingsSection
        title={translate('自带的种类')}
        desc={translate('模型派子智能体时选一种。分叉带着整个对话，适合需要前面上下文的支线任务。')}
      >
        {cardsOf('builtin')}
        {kinds ? <AgentKindCard kind={{ name: 'fork', source: 'builtin' }} /> : <ItemNote />}
      </SettingsSection>
      <SettingsSection
        title={translate('我的子智能体')}
        desc={translate(
          '每个是一个 Markdown 文件：开头写名字、什么时候用、能用的工具和模型，下面是它的指令。格式和 Claude Code 的 .claude/agents 一样，可以互相拷来拷去。',
        )}
      >
        {own}
        {kinds && own.length === 0 && (
          <ItemNote>
            {translate('还没有。新建一个，比如「文献调研员」「代码审查员」，模型遇到对应的任务会派它去做。')}
          </ItemNote>
        )}
        <NewItem open={opened === newKind} title={translate('新建子智能体')} onClose={() => close(newKind)}>
          <AgentKindEditor
            onDone={saved => {
              // The form closes after leaving too, but the list is loaded again only when
              // something was saved.
              close(newKind)
              if (saved) reload()
            }}
          />
        </NewItem>
        <ItemBar>
          <Button size="sm" aria-expanded={opened === newKind} onClick={() => toggle(newKind)}>
            <AddIcon />
            {translate('新建子智能体')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => ipcClient.revealAgent()}>
            <FolderIcon />
            {translate('打开文件夹')}
          </Button>
        </ItemBar>
      </SettingsSection>
      {ofProject.length > 0 && (
        <SettingsSection
          title={translate('项目里的子智能体')}
          desc={translate('对话打开的文件夹里 .claude/agents 的子智能体，这个对话里能用。')}
        >
          {ofProject}
        </SettingsSection>
      )}
      <SettingsSection title={translate('Claude Code 的子智能体')}>
        <SettingRow
          label={translate('也使用 Claude Code 里的子智能体')}
          hint={translate('~/.claude/agents 里的文件，只读。同名的以项目里的和你在这里写的为准')}
        >
          <Switch checked={claude === true} onChange={allowHomeKinds} />
        </SettingRow>
        {claude && kinds && (ofHome.length > 0 ? ofHome : <ItemNote>{translate('没有找到。')}</ItemNote>)}
      </SettingsSection>
    </>
  )
}
