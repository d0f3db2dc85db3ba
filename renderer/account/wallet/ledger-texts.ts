/*
 * Puts a ledger entry into words: a title chosen by its kind, and a detail read mostly from its
 * note.
 */
import { accountPresetId, type LedgerEntry } from '../../../shared/account/account'
import { formatInteger } from '../../../shared/basics/format'
import { lookUp } from '../../../shared/basics/look-up'
import { modelLabel } from '../../../shared/models/model-labels'
import { translate } from '../../../shared/texts/translate'

const labelOf = (model: string) => modelLabel(model, accountPresetId)

const titles: Record<string, (entry: LedgerEntry) => string> = {
  redeem: () => translate('兑换充值卡'),
  pay: () => translate('支付宝充值'),
  // The note 'signup' is a fixed word with a text of its own; another note is shown as it was
  // written.
  gift({ note }) {
    if (note === 'signup') return translate('注册赠送')
    return note ? translate('赠送 · {0}', note) : translate('赠送@@entry')
  },
  usage: ({ model }) => (model ? labelOf(model) : translate('模型@@one')),
  refund: ({ model }) => (model ? translate('退回 · {0}', labelOf(model)) : translate('退回')),
}

/**
 * A kind that has no title here shows its note, and without a note a general word.
 */
export function ledgerEntryTitle(entry: LedgerEntry): string {
  return lookUp(titles, entry.kind)?.(entry) ?? (entry.note || translate('调整'))
}

/** What the money went for. Empty when the title says it all. */
export function ledgerEntryDetail({ kind, note = '', input = 0, output = 0 }: LedgerEntry): string {
  // Decided before the note is read, so a refund with a video note does not read like a purchase.
  if (kind === 'refund') return translate('视频没做成，扣的钱已退回')
  // A note that does not match leaves the names undefined, and the next pattern gets its turn.
  // "video 5 720p" gives 5 seconds and 720P, "image 2" gives two pictures.
  const [, seconds, resolution] = /^video ([\d.]+) (\S+)$/.exec(note) ?? []
  if (seconds && resolution) return translate('视频 {0} 秒 · {1}', seconds, resolution.toUpperCase())
  const [, pictures] = /^image (\d+)$/.exec(note) ?? []
  if (pictures) return translate('{0} 张图片', pictures)
  return kind === 'usage' ? translate('{0} tokens', formatInteger(input + output)) : ''
}
