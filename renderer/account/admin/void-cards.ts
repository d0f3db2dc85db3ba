import type { CardBatch, RechargeCard } from '../../../shared/account/admin'
import { translate } from '../../../shared/texts/translate'
import { askConfirm, ipcClient, showToast } from '../../state'

export const isUnused = ({ redeemedAt, voidedAt }: RechargeCard) => !redeemedAt && !voidedAt

/** After a question. It is the answer to codes that have leaked, so it takes the whole batch and not only what is listed. */
export async function voidUnusedCards(batch: CardBatch): Promise<void> {
  const ids = await unusedCardIds(batch)
  if (ids.length === 0) return // redeemed since the list was loaded
  const sure = await askConfirm({
    title: translate('作废这批里没用过的 {0} 张？', ids.length),
    message: translate('作废以后这些充值码就不能兑换了（已经兑换的不受影响）。比如店铺下架了这批，或者码泄露了。'),
    okText: translate('作废'),
    danger: true,
  })
  if (!sure) return
  const { voided } = await ipcClient.adminVoidCards(ids)
  showToast(translate('已作废 {0} 张', voided))
}

async function unusedCardIds({ label, n }: CardBatch): Promise<number[]> {
  const ids = new Set<number>()
  for (let offset = 0, size = n; offset < size; ) {
    const { cards, labels } = await ipcClient.adminCards({ label, offset })
    if (cards.length === 0) break
    for (const card of cards) if (isUnused(card)) ids.add(card.id)
    offset += cards.length
    size = labels.find(batch => batch.label === label)?.n ?? size // it may have grown
  }
  return [...ids]
}
