import { useRef, useState } from 'react'
import type { CatalogDraft, RelayCatalog } from '../../../shared/account/relay-catalog'
import { translate } from '../../../shared/texts/translate'
import { askConfirm, ipcClient, resyncAccountProvider, showToast } from '../../state'
import { cleanRelayCatalog } from './clean-catalog'

/** The one way to save. `change` answers the fields that differ. Rejects with the service's message. */
export type Commit = (change: (catalog: CatalogDraft) => Partial<CatalogDraft>) => Promise<RelayCatalog>

/** The catalogue as the service last answered it, and all that changes it. */
export function useCatalog(first: RelayCatalog) {
  const [catalog, setCatalog] = useState(first)
  const latest = useRef(Promise.resolve(first))

  /** Each change sends the whole catalogue. So it waits for the answer to the one before, or it would undo that. */
  async function inTurn(request: (now: RelayCatalog) => Promise<RelayCatalog>): Promise<RelayCatalog> {
    const before = latest.current
    const answering = before.then(request)
    latest.current = answering.catch(() => before)
    const answer = await answering
    setCatalog(answer)
    void resyncAccountProvider()
    return answer
  }

  const commit: Commit = change =>
    inTurn(now => ipcClient.adminSaveCatalog(cleanRelayCatalog({ ...now, ...change(now) })))

  async function check(): Promise<void> {
    tellOfCheck(catalog, await inTurn(() => ipcClient.adminCheckCatalog()))
  }

  async function reset(): Promise<void> {
    const sure = await askConfirm({
      title: translate('恢复服务器上的默认设置？'),
      message: translate('这里加的上游和模型都会不再使用，改回服务器上 models.json 里写的。直接填写的 Key 会保留。'),
      okText: translate('恢复默认'),
      danger: true,
    })
    if (!sure) return
    await inTurn(() => ipcClient.adminResetCatalog())
    showToast(translate('已恢复默认'), 'success')
  }

  return { catalog, commit, check, reset }
}

function tellOfCheck(before: RelayCatalog, after: RelayCatalog): void {
  const wasGone = new Set(before.models.filter(({ gone }) => gone).map(({ id }) => id))
  const lost = after.models.filter(({ id, gone }) => gone && !wasGone.has(id)).length
  const back = after.models.filter(({ id, gone }) => !gone && wasGone.has(id)).length
  const news = [
    lost > 0 && translate('{0} 个模型上游已下架，已停售', lost),
    back > 0 && translate('{0} 个模型上游又有了，已恢复', back),
  ]
  showToast(news.filter(Boolean).join(translate('；')) || translate('检查完了'), lost > 0 ? 'error' : 'success')
}
