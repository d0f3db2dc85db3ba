import { useEffect, useState } from 'react'
import type { AccountView, RelayModelInfo } from '../../shared/account/account'
import { type EmailSignIn, type Redeeming, useEmailSignIn, useRedeeming } from '../account'
import { ipcClient, resyncAccountProvider, useStore } from '../state'

/** The way through the guide with an account instead of a key. */
export interface AccountRoute {
  view: AccountView | null
  /** Null while the models load. */
  models: RelayModelInfo[] | null
  signIn: EmailSignIn
  card: Redeeming
}

export function useAccountRoute(chosen: boolean): AccountRoute {
  const view = useStore(state => state.account)
  const models = useAccountModels(chosen && view?.signedIn === true && view.billing?.open === true)
  return { view, models, signIn: useEmailSignIn(), card: useRedeeming() }
}

/** The account's models to chat with; empty when there are none for this user. */
function useAccountModels(wanted: boolean): RelayModelInfo[] | null {
  const [models, setModels] = useState<RelayModelInfo[] | null>(null)
  useEffect(() => {
    setModels(null)
    if (!wanted) return
    let current = true
    void resyncAccountProvider()
    ipcClient
      .accountModels()
      .then(({ open, models: all }) => (open ? all.filter(({ kind = 'chat' }) => kind === 'chat') : []))
      .catch(() => [])
      .then(found => current && setModels(found))
    return () => {
      current = false
    }
  }, [wanted])
  return models
}
