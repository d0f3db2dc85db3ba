import { translate } from '../../../../shared/texts/translate'
import { openConversation } from '../../conversations/open-conversation'
import { ipcClient } from '../../ipc'
import { getStoreState } from '../../renderer-store'
import { showToast } from '../../toasts'
import { sendMessage } from '../start/send-message'

/** They lie on top of each other, and the others are told to whoever writes on there. */
const mostTold = 3

/** After a start: nobody else would say that agents in the background have ended with the program. */
export async function tellOfCutOffWork(): Promise<void> {
  const cutOff: string[] = await ipcClient.agentsCutOff().catch(() => [])
  const { convs, streaming } = getStoreState()
  for (const { id, title } of convs.filter(one => cutOff.includes(one.id)).slice(0, mostTold)) {
    if (id in streaming) continue // an answer that goes on hears of it
    const label = translate('接着做')
    const goOn = async () => {
      await openConversation(id)
      const { cache, streaming } = getStoreState()
      if (cache[id] && !streaming[id]) await sendMessage(label, [], id)
    }
    const action = { label, run: () => void goOn() }
    showToast(translate('后台的工作没做完就停了：{0}', title), 'info', { action, of: id, life: 60_000 })
  }
}
