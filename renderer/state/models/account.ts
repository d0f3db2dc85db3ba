import { type AccountView, accountPresetId } from '../../../shared/account/account'
import { ipcClient } from '../ipc'
import { getStoreState, setStoreState } from '../renderer-store'
import { updateSettings } from '../settings'
import { withAccountProvider, withoutAccountProvider } from './account-provider'

/** The models that an account brings are asked for again after this time. */
const modelsHoldMs = 600_000

let fetchedAt = 0
let fetching: Promise<void> | null = null

export function followAccount(): void {
  ipcClient.onAccountChanged(takeAccount)
  ipcClient.accountState().then(
    account => account && takeAccount(account),
    () => {}, // the next change brings it
  )
}

/** Brings the account's own service in the settings up to date now. */
export async function resyncAccountProvider(): Promise<void> {
  await fetching // what it brings was asked for before the change
  fetchedAt = 0
  await syncAccountProvider()
}

function takeAccount(account: AccountView): void {
  setStoreState(() => ({ account }))
  void syncAccountProvider()
}

/** The service is there as long as the account may use it. */
async function syncAccountProvider(): Promise<void> {
  const { settings, account } = getStoreState()
  if (!settings || !account?.available || !account.billing) return
  const known = settings.providers.some(({ preset }) => preset === accountPresetId)
  if (!account.billing.open) {
    if (known) updateSettings(withoutAccountProvider)
    return
  }
  if (fetching || (known && Date.now() - fetchedAt < modelsHoldMs)) return
  fetching = fetchModels()
  await fetching
}

async function fetchModels(): Promise<void> {
  try {
    const relay = await ipcClient.accountModels()
    fetchedAt = Date.now()
    const isOpen = relay.open && getStoreState().account?.billing?.open // the user may have signed out meanwhile
    if (isOpen && relay.models.length > 0) updateSettings(current => withAccountProvider(current, relay))
  } catch {
    // the next news of the account tries again
  } finally {
    fetching = null
  }
}
