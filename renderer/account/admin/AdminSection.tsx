/*
 * Frames the administrators' screens with a heading, a control to choose among them and the chosen
 * screen below. One table of ids, labels and components feeds both the control and what is
 * mounted, so a further tab needs no more than an entry there.
 */
import { useId, useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { SettingLabel } from '../../kit/forms/setting-label'
import { onFirstUse } from '../../kit/on-first-use'
import { AdminAccountsTab } from './AdminAccountsTab'
import { AdminCardsTab } from './AdminCardsTab'
import { AdminOverviewTab } from './AdminOverviewTab'
import { AdminSettingsTab } from './AdminSettingsTab'
import './AdminSection.css'

/** Each loads what it shows whenever it is chosen. */
const tabs = {
  overview: { label: '概览', Screen: AdminOverviewTab },
  accounts: { label: '账号', Screen: AdminAccountsTab },
  cards: { label: '充值卡', Screen: AdminCardsTab },
  models: { label: '模型', Screen: onFirstUse(() => import('../catalog/RelayCatalogTab'), 'RelayCatalogTab') },
  settings: { label: '设置', Screen: AdminSettingsTab },
}
/**
 * Derived from the table, so the state cannot name a tab that has no screen.
 */
type Tab = keyof typeof tabs

/** For those who run the account service. */
export function AdminSection() {
  const [tab, setTab] = useState<Tab>('overview')
  const titleId = useId()
  // The capital letter makes JSX take it for a component. Another tab means another component type
  // in the same place, so React unmounts the old screen, and whatever was half typed in it is
  // lost.
  const { Screen } = tabs[tab]
  return (
    <section className="s-section admin">
      <div className="s-head">
        <h4 id={titleId}>{translate('管理')}</h4>
        <SettingLabel value={titleId}>
          <SegmentedControl
            value={tab}
            options={Object.entries(tabs).map(([id, { label }]) => ({ value: id as Tab, label: translate(label) }))}
            onChange={setTab}
          />
        </SettingLabel>
      </div>
      <p className="admin-note">{translate('只有管理员看得到。邮箱只显示一部分；服务器上没有任何对话内容。')}</p>
      <div className="admin-screen">
        <Screen />
      </div>
    </section>
  )
}
