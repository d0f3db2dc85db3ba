/*
 * Lists the skills in three groups by their source and lets the user switch, open, create and
 * import them. The list comes from the main process, while the switches are read from the settings
 * in the store. One openId decides which card, or the form for a new skill, is open. Actions that
 * may have changed the skills call reload(), and so does coming back to the window. A reload hands
 * each open editor its skill again, which makes it read the file once more.
 */
import { useState } from 'react'
import type { Skill } from '../../../shared/skills'
import { translate } from '../../../shared/texts/translate'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { ItemBar, ItemCard, ItemNote, NewItem } from '../../kit/forms/ItemCard'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { Switch } from '../../kit/forms/Switch'
import { AddIcon, FolderIcon, SkillsIcon, UploadIcon } from '../../kit/icons'
import { useReturn } from '../../kit/use-return'
import { flushSettings, ipcClient } from '../../state'
import { useSettings } from '../use-settings'
import { SkillEditor } from './SkillEditor'
import { importSkills, patchSkillSettings, revealSkill, switchSkill } from './skill-actions'

/**
 * Own and shipped skills have no entry, and their cards therefore carry no tag.
 */
const skillSourceLabels: Partial<Record<Skill['source'], string>> = { 'claude-code': 'Claude Code', codex: 'Codex' }

/** No skill has this id. */
const newSkill = 'new'

/** What the model has been taught: the user's own skills, those that we ship, and those of other applications. */
export function SkillsSettingsPage() {
  // Compared with true because the setting may be absent, which counts as off.
  const others = useSettings(settings => settings.skills?.others === true)
  // A listing that fails counts as an empty list, so the page still shows its sections and
  // buttons.
  const { value: skills, reload } = useLoaded(() => ipcClient.skills().catch(() => []))
  useReturn(reload)
  // A single id, so opening one card closes the other, and the form for a new skill takes part in
  // this too.
  const [openId, setOpenId] = useState<string | null>(null)

  const toggle = (id: string) => setOpenId(openId === id ? null : id)
  // Saving takes time, and the user may open another card meanwhile. If "a" finishes while "b" is
  // open, the check against the current id leaves "b" open.
  const done = (id: string) => (changed: boolean) => {
    setOpenId(now => (now === id ? null : now))
    if (changed) reload()
  }
  const cardsOf = (...sources: Skill['source'][]) =>
    (skills ?? [])
      .filter(({ source }) => sources.includes(source))
      .map(skill => (
        <SkillListCard
          key={skill.id}
          skill={skill}
          open={openId === skill.id}
          onToggle={() => toggle(skill.id)}
          onDone={done(skill.id)}
        />
      ))
  const [own, builtin, foreign] = [cardsOf('tavrin'), cardsOf('builtin'), cardsOf('claude-code', 'codex')]
  // Reloads after a failed flush as well, so the list shows what the main process really goes by.
  const switchOthers = (on: boolean) => {
    patchSkillSettings(() => ({ others: on }))
    flushSettings().then(reload, reload) // the main process lists by the settings that it has
  }

  // The note about having no skills keeps its text back until the list has loaded, since an
  // unloaded list also yields no cards.
  return (
    <>
      <SettingsSection title={translate('我的技能')} desc={translate(aboutOwn)}>
        {own}
        {own.length === 0 && <ItemNote>{skills && translate(noneYet)}</ItemNote>}
        <NewItem open={openId === newSkill} title={translate('新建技能')} onClose={() => setOpenId(null)}>
          <SkillEditor onDone={done(newSkill)} />
        </NewItem>
        <ItemBar>
          <Button size="sm" aria-expanded={openId === newSkill} onClick={() => toggle(newSkill)}>
            <AddIcon />
            {translate('新建技能')}
          </Button>
          <Button size="sm" onClick={async () => (await importSkills()) && reload()}>
            <UploadIcon />
            {translate('导入')}
          </Button>
          <Button size="sm" variant="ghost" onClick={() => revealSkill()}>
            <FolderIcon />
            {translate('打开技能文件夹')}
          </Button>
        </ItemBar>
      </SettingsSection>
      {builtin.length > 0 && (
        <SettingsSection title={translate('Tavrin 自带的技能')} desc={translate(aboutBuiltin)}>
          {builtin}
        </SettingsSection>
      )}
      <SettingsSection title={translate('其他应用的技能')}>
        <SettingRow label={translate('也使用 Claude Code 和 Codex 的技能')} hint={translate(aboutOthers)}>
          <Switch checked={others} onChange={switchOthers} />
        </SettingRow>
        {others && foreign}
        {others && skills && foreign.length === 0 && <ItemNote>{translate('没有找到。')}</ItemNote>}
      </SettingsSection>
    </>
  )
}

/**
 * These texts may stand below the component because it reads them only when it renders, after the
 * whole module has run.
 */
const aboutOwn =
  '技能是一个文件夹：里面的 SKILL.md 写着它做什么、怎么做，还可以放脚本、模板和参考资料。每次对话只把技能的名字和一句说明交给模型，遇到对应的任务它才去读全文。格式和 Claude 的 Agent Skills 一样。'
const noneYet = '还没有技能。新建一个，或者在对话里让模型帮你写：「把刚才的流程做成一个技能」。'
const aboutBuiltin =
  '做科研 PPT 这类常用的任务。不需要可以关掉；想按自己的习惯改，复制一份到「我的技能」，同名的以你的为准。'
const aboutOthers =
  '~/.claude/skills 和 ~/.codex/skills 里的技能，只读。对话打开的项目文件夹里 .claude/skills 的技能总会用上。'

interface SkillListCardProps {
  skill: Skill
  open: boolean
  onToggle(): void
  onDone(changed: boolean): void
}

/**
 * Translation touches only what the card shows. The editor gets the skill itself, so a copy is
 * made from the original text.
 */
function SkillListCard({ skill, open, onToggle, onDone }: SkillListCardProps) {
  const { id, source, files, problem } = skill
  // Those that we ship are written in Chinese, like all our texts.
  const [name, description] = [skill.name, skill.description].map(text =>
    source === 'builtin' ? translate(text) : text,
  )
  // The settings hold the ids that are off, so a skill they don't mention is on. Reading them
  // here, not skill.enabled, lets the switch move at once without a new list.
  const enabled = useSettings(settings => !settings.skills?.off?.includes(id))
  return (
    <ItemCard
      icon={<SkillsIcon />}
      name={name}
      marks={
        <>
          {skillSourceLabels[source] && <span className="tag">{skillSourceLabels[source]}</span>}
          {files > 0 && <small>{translate('{0} 个文件', files)}</small>}
        </>
      }
      description={description || translate('（没有说明）')}
      problem={problem}
      className={enabled ? undefined : 'off'}
      controls={<Switch aria-label={name} checked={enabled} onChange={on => switchSkill(id, on)} />}
      open={open}
      onToggle={onToggle}
    >
      <SkillEditor skill={skill} onDone={onDone} />
    </ItemCard>
  )
}
