/*
 * Makes recharge cards, lists them by batch and voids what is left unused of a batch. The label
 * chosen in the chips goes into the request, and the answer brings both the counts for the chips
 * and the cards for the table. A batch just made takes two ways: its codes go to the modal, while
 * the list is loaded again with the filter cleared. Voiding is left to a helper that collects the
 * ids by itself, and the list is reloaded once it is through.
 */
import { useState } from 'react'
import { formatMoney, millionthsOf, parseYuanText } from '../../../shared/account/account'
import type { CardBatch, NewCardsBatch, RechargeCard } from '../../../shared/account/admin'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatDateTime } from '../../content/texts/time-labels'
import { useAction } from '../../content/use-action'
import { useLoaded } from '../../content/use-loaded'
import { Button } from '../../kit/Button'
import { classNames } from '../../kit/class-names'
import { Field } from '../../kit/forms/Field'
import { SettingRow } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { ipcClient } from '../../state'
import { Chip, Chips } from '../parts/Chips'
import { ErrorLine, NotLoaded } from '../parts/Notes'
import { NumberInput } from '../parts/NumberInput'
import { Table } from '../parts/Table'
import { NewCardsModal } from './NewCardsModal'
import { isUnused, voidUnusedCards } from './void-cards'
import './AdminCardsTab.css'

/** Recharge cards are made here in batches, and sold elsewhere. */
export function AdminCardsTab() {
  // Undefined stands for all batches. A label may itself be blank, which the chips show as
  // unnamed, so the filter has to be compared with undefined and not tested for being truthy.
  const [filter, setFilter] = useState<string>()
  const [made, setMade] = useState<NewCardsBatch | null>(null)
  const loaded = useLoaded(() => ipcClient.adminCards({ label: filter }), filter)
  const list = loaded.value
  // Looked up in the loaded list instead of being kept in state, so its unused count is as fresh
  // as the list. It is undefined while all batches are shown or when the label is no longer
  // listed, and then there is no button to void anything.
  const chosen = list?.labels.find(({ label }) => label === filter)
  // The answer to the making of cards holds the codes, so it is put where the modal reads it. When
  // no filter was set, clearing it changes nothing, and the explicit reload is what brings the new
  // batch into the list.
  const showNew = (batch: NewCardsBatch) => {
    setMade(batch)
    setFilter(undefined)
    loaded.reload()
  }
  return (
    <>
      <MakeCards onMade={showNew} />
      {!list && <NotLoaded {...loaded} />}
      {list && list.labels.length > 0 && (
        <div className="s-card card-list">
          <Chips label={translate('批次名')}>
            <Chip on={filter === undefined} onClick={() => setFilter(undefined)}>
              {translate('全部')}
            </Chip>
            {list.labels.map(({ label, unused, n }) => (
              <Chip key={label} on={label === filter} onClick={() => setFilter(label)}>
                <span className="ell">{label || translate('未命名')}</span>
                <small>{`${unused}/${n}`}</small>
              </Chip>
            ))}
            {chosen && chosen.unused > 0 && <VoidButton batch={chosen} onDone={loaded.reload} />}
          </Chips>
          <ErrorLine error={loaded.error} />
          <Table heads={['码', '面额', '状态', '时间'].map(head => translate(head))} figures={[1, 3]}>
            {list.cards.map(card => (
              <CardRow key={card.id} card={card} />
            ))}
          </Table>
        </div>
      )}
      <NewCardsModal batch={made} onClose={() => setMade(null)} />
    </>
  )
}

function MakeCards({ onMade }: { onMade(batch: NewCardsBatch): void }) {
  const [value, setValue] = useState('10')
  const [countText, setCountText] = useState('20')
  const [label, setLabel] = useState('')
  const { busy, error, run } = useAction()
  const yuan = parseYuanText(value)
  const count = Number(countText)
  // NaN fails each of these comparisons, so text that is no number keeps the button disabled, and
  // an emptied count becomes 0 and fails too. Three digits can be typed, up to 999, which is why
  // 500 is checked here. With 10 and 20 the line below the form counts 10,000,000 millionths × 20,
  // which is ¥200.
  const valid = yuan >= 0.01 && count >= 1 && count <= 500
  const make = () =>
    run(async () => {
      // A refused request throws here, so the modal stays shut and the label is kept for another
      // try. Value and count stay as they are after a success as well.
      onMade(await ipcClient.adminMakeCards(yuan, count, label.trim()))
      setLabel('')
    })
  return (
    <div className="s-card make-cards">
      <SettingRow
        stack
        label={translate('生成充值卡')}
        hint={translate('生成后码只显示这一次：复制或保存下来，贴到店铺的自动发货里。服务器上只存每个码的校验值。')}
      >
        <Field label={translate('面额')}>
          <NumberInput before="¥" value={value} onChange={setValue} />
        </Field>
        <Field label={translate('数量')}>
          <NumberInput only="digits" maxLength={3} value={countText} onChange={setCountText} />
        </Field>
        <Field label={translate('批次名')}>
          <TextInput maxLength={40} placeholder={translate('比如：闲鱼 10 元')} value={label} onChange={setLabel} />
        </Field>
        <Button variant="primary" disabled={!valid} loading={busy} onClick={make}>
          {translate('生成')}
        </Button>
      </SettingRow>
      <p className="s-hint num">
        {valid
          ? translate('共 {0} 张，面值合计 {1}', count, formatMoney(millionthsOf(yuan) * count))
          : translate('面额至少 ¥0.01，数量 1 到 500 张')}
      </p>
      <ErrorLine error={error} />
    </div>
  )
}

/**
 * The helper also resolves when its question is declined or when nothing unused was found, so the
 * list is reloaded in those cases too. Only a failure skips the reload.
 */
function VoidButton({ batch, onDone }: { batch: CardBatch; onDone(): void }) {
  return (
    <ActionButton size="md" variant="ghost" className="danger" action={() => voidUnusedCards(batch).then(onDone)}>
      {translate('作废这批没用过的')}
    </ActionButton>
  )
}

function CardRow({ card }: { card: RechargeCard }) {
  // A card with neither a redeemed nor a voided time is unused and shows when it was made. With
  // either of them the row is dimmed and the last column shows that later event.
  const { tail, amount, createdAt, redeemedAt, redeemer = '', voidedAt } = card
  return (
    <tr className={classNames(!isUnused(card) && 'dim')}>
      <td>
        <code>KPW-····-{tail}</code>
      </td>
      <td className="figure">{formatMoney(amount)}</td>
      <td className="grows">
        {voidedAt ? translate('已作废') : redeemedAt ? translate('{0} 已兑换', redeemer) : translate('未使用')}
      </td>
      <td className="figure quiet">{formatDateTime(redeemedAt || voidedAt || createdAt)}</td>
    </tr>
  )
}
