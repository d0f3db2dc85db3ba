/*
 * Shows the codes of a batch just made and lets them be copied or saved as a file before the modal
 * is left. The modal is open as long as there is a batch, and both ways out of it use the same
 * text with one code to a line.
 */
import { useState } from 'react'
import { formatMoney } from '../../../shared/account/account'
import type { NewCardsBatch } from '../../../shared/account/admin'
import { translate } from '../../../shared/texts/translate'
import { tellOfSaving } from '../../content/media/save-file'
import { copyText } from '../../content/texts/copy-text'
import { Button } from '../../kit/Button'
import { CheckIcon, CopyIcon, SaveIcon } from '../../kit/icons'
import { Modal } from '../../kit/layers/Modal'
import { ModalHead } from '../../kit/layers/ModalHead'
import { useLingerValue } from '../../kit/motion/use-linger'
import { ipcClient, showToast } from '../../state'

/** The codes of a new batch. Nobody can show them again, not even the service. */
export function NewCardsModal({ batch, onClose }: { batch: NewCardsBatch | null; onClose(): void }) {
  // The batch turns null the moment the modal closes. The contents are drawn from the lingering
  // value instead, so the codes need not vanish while the modal is still on its way out.
  const shown = useLingerValue(batch)
  return (
    <Modal className="new-cards" open={batch !== null} onClose={onClose}>
      {shown && <Codes batch={shown} onClose={onClose} />}
    </Modal>
  )
}

function Codes({ batch, onClose }: { batch: NewCardsBatch; onClose(): void }) {
  // Holds the batch that was saved and not a mere flag, so the tick belongs to that batch alone
  // and another one starts without it.
  const [saved, setSaved] = useState<NewCardsBatch>()
  const { label, cards } = batch
  // Taken from the first card, as the cards of a batch are expected to share one amount. It is 0
  // if there are no cards.
  const amount = cards[0]?.amount ?? 0
  const codes = cards.map(({ code }) => code).join('\n')

  const copy = async () => (await copyText(codes)) && showToast(translate('已复制 {0} 个码', cards.length), 'success')
  async function save(): Promise<boolean> {
    const name = `Tavrin-${label || translate('充值卡')}-${Math.round(amount / 1e6)}${translate('元')}-${cards.length}.txt`
    // Characters that Windows does not allow in file names become underscores, so a label a/b
    // gives a_b. The amount in the name is rounded to whole yuan, but the codes in the file are
    // untouched.
    const path = await ipcClient.saveCards(name.replace(/[\\/:*?"<>|]/g, '_'), `${codes}\n`)
    if (path) setSaved(batch)
    // A null path means that nothing was written. It is passed on as false, and the button keeps
    // offering to save.
    return path !== null
  }
  return (
    <>
      <ModalHead title={translate('{0} 张 {1} 的充值卡', cards.length, formatMoney(amount))} onClose={onClose} />
      <div className="modal-body">
        <p>{translate('码只显示这一次。关掉之前，复制下来或者保存成文件。')}</p>
        <textarea
          readOnly
          className="input mono"
          aria-label={translate('充值码')}
          rows={Math.min(cards.length, 12)}
          value={codes}
        />
      </div>
      <div className="modal-foot">
        <Button onClick={copy}>
          <CopyIcon />
          {translate('复制全部')}
        </Button>
        <Button onClick={() => tellOfSaving(save())}>
          {saved === batch ? <CheckIcon /> : <SaveIcon />}
          {translate(saved === batch ? '已保存' : '保存为文件')}
        </Button>
        <Button variant="primary" onClick={onClose}>
          {translate('完成')}
        </Button>
      </div>
    </>
  )
}
