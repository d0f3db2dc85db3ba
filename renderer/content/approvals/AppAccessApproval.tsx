/*
 * Asks the user which programs the model may operate and how far in each, then answers the waiting
 * call. A row starts at the tier that the request asks for; the user's picks lie over that, and
 * what is allowed is worked out from both on every render. The button and the Enter key both go
 * through the same function, which may write the programs into the settings before it hands on the
 * answer. Refused programs are left out of both.
 */
import { useRef, useState } from 'react'
import { lookUp } from '../../../shared/basics/look-up'
import type { ToolPart } from '../../../shared/chat/conversation'
import type { AppGrant, AppTier } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import type { AppRequest, ComputerAccessApproval } from '../../../shared/tools/tool'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { SegmentedControl } from '../../kit/forms/SegmentedControl'
import { AppsIcon, ComputerIcon } from '../../kit/icons'
import { byOnePress } from '../../kit/one-press'
import { ipcClient, updateSettings } from '../../state'
import { appTiers, computerTierLabel } from '../app-tiers'
import type { OnAnswer } from './ApprovalCard'
import { useEnterKey } from './use-enter-key'

interface AppAccessApprovalProps {
  part: ToolPart
  approval: ComputerAccessApproval
  onAnswer: OnAnswer
}

type Choice = AppTier | 'no'

/** Asks which programs the model may use, and how far it may go in each. */
export function AppAccessApproval({ part, approval, onAnswer }: AppAccessApprovalProps) {
  const { apps, detail, missing = [] } = approval
  const card = useRef<HTMLElement>(null)
  // Holds only the rows that the user has touched; the others follow the request through choiceOf.
  const [choices, setChoices] = useState<Record<string, Choice>>({})
  const [remember, setRemember] = useState(false)
  const [answered, setAnswered] = useState(false)
  const choiceOf = ({ key, tier }: AppRequest) => lookUp(choices, key) ?? tier
  // With mail and notes both asked for as full, choosing 'no' for mail and click for notes leaves
  // just notes, at click: the tier written last replaces the requested one.
  const allowed = apps.flatMap(app => {
    const tier = choiceOf(app)
    return tier === 'no' ? [] : [{ ...app, tier }]
  })

  const allow = () => {
    // Enter calls this too, so the guard does not depend on the button being disabled.
    if (answered) return
    setAnswered(true)
    if (remember && allowed.length > 0) rememberApps(allowed)
    const extra = { apps: allowed.map(({ key, tier }) => ({ key, tier })) }
    // An empty list counts as refusing the whole request, not as an approval without programs.
    onAnswer(allowed.length > 0 ? 'allow' : 'deny', extra)
  }
  const deny = () => {
    setAnswered(true)
    onAnswer('deny')
  }
  const byEnter = useEnterKey(card, allow)

  return (
    <section
      ref={card}
      className="approve risk-computer"
      data-id={part.id}
      aria-label={translate('模型想操作电脑上的这些应用')}
    >
      <div className="approve-head" role="alert" aria-live="polite">
        <ComputerIcon />
        {translate('模型想操作电脑上的这些应用')}
      </div>
      {detail && <p className="approve-title">{detail}</p>}
      <div className="approve-apps">
        {apps.map(app => (
          <div key={app.key} className={classNames('approve-app', choiceOf(app) === 'no' && 'dim')}>
            {app.icon ? <img src={ipcClient.loadable(app.icon)} alt="" /> : <AppsIcon />}
            <span>
              {app.name}
              {!app.running && <small>{translate('还没打开')}</small>}
            </span>
            <SegmentedControl<Choice>
              value={choiceOf(app)}
              onChange={tier => setChoices({ ...choices, [app.key]: tier })}
              options={[
                ...appTiers.map(tier => ({ value: tier, label: computerTierLabel(tier) })),
                { value: 'no', label: translate('不允许') },
              ]}
            />
          </div>
        ))}
      </div>
      {missing.length > 0 && (
        <p className="approve-note">
          {translate('没有找到：{0}（没有打开，也没有安装？）', missing.join(translate('、')))}
        </p>
      )}
      <p className="approve-note">
        {translate(
          '只能点：能点按钮，不能打字和按键。没允许的应用在截图里会被遮住。操作时 Tavrin 会收起窗口，按 Esc 立即停止，动一下鼠标就暂停。',
        )}
      </p>
      <div className="approve-acts">
        <Button variant="primary" size="sm" disabled={answered || allowed.length === 0} onClick={byOnePress(allow)}>
          {translate('允许')}
          {byEnter && <kbd>Enter</kbd>}
        </Button>
        <label className="approve-remember">
          <input
            type="checkbox"
            className="check"
            checked={remember}
            onChange={event => setRemember(event.target.checked)}
          />
          {translate('记住，以后的对话不再问')}
        </label>
        <Button variant="ghost" size="sm" className="approve-deny" disabled={answered} onClick={byOnePress(deny)}>
          {translate('拒绝')}
        </Button>
      </div>
    </section>
  )
}

/** An app that is allowed already gets its new limits in its old place. */
function rememberApps(allowed: AppRequest[]): void {
  // Keyed, so that of two requests with the same key the later one counts. An empty exe is left
  // out altogether instead of being stored as undefined.
  const grants = new Map(allowed.map(({ key, name, tier, exe }) => [key, { key, name, tier, ...(exe && { exe }) }]))
  updateSettings(settings => {
    const known = settings.computer.apps
    // The old grant is replaced whole, not merged: notes at view becomes notes at click, with the
    // name and exe of the new request. Grants for other programs stay as they are.
    const apps: AppGrant[] = known.map(grant => grants.get(grant.key) ?? grant)
    for (const grant of grants.values()) if (!known.some(({ key }) => key === grant.key)) apps.push(grant)
    // Only an explicit false stays off, a missing value becomes true. So remembering programs does
    // not switch on what was switched off.
    return { ...settings, computer: { enabled: settings.computer.enabled !== false, apps } }
  })
}
