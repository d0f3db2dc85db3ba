/*
 * Runs the account sync against a fake bridge whose model requests stay open until the test
 * answers them. That lets news of the account arrive in the middle of a fetch, and the store then
 * shows which answers were taken.
 */
import { expect, test } from 'vitest'
import type { RelayModelInfo } from '../../../shared/account/account'
import { settingsDefaults } from '../../../shared/settings/settings'
import { fakeBridge } from '../../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../renderer-store'
import { followAccount, resyncAccountProvider } from './account'

test('the account’s service follows the relay, also when that changes during a fetch, and goes when it closes', async () => {
  // Holds the answer function of each request in the order of asking, so its length is also the
  // number of requests so far.
  const fetches: ((models: RelayModelInfo[]) => void)[] = []
  const main = fakeBridge({
    accountModels: () =>
      new Promise(answer => fetches.push(models => answer({ baseURL: 'relay', open: true, models }))),
  })
  const tell = (open: boolean, balance: number) =>
    main.tell('onAccountChanged', { available: true, signedIn: true, billing: { open, balance, pay: [] } })
  const models = () => getStoreState().settings?.providers.flatMap(provider => provider.models.map(({ id }) => id))
  setStoreState(() => ({ settings: settingsDefaults }))
  followAccount()

  tell(true, 1)
  // The first fetch is still open here. The resync waits for it and then asks again, which is why
  // the second request appears only once the first is answered.
  const resynced = resyncAccountProvider()
  fetches[0]?.([{ id: 'picture', kind: 'image' }, { id: 'chat' }])
  await expect.poll(() => fetches.length).toBe(2)
  fetches[1]?.([{ id: 'chat' }, { id: 'new' }])
  await resynced
  // The service is known and was fetched just now, so this news falls within the hold time and
  // asks nothing: the count stays at 2.
  tell(true, 2)
  expect([models(), fetches.length]).toEqual([['chat', 'new'], 2])
  expect(getStoreState().settings?.defaultModel).toEqual({ providerId: 'tavrin', model: 'chat' })

  tell(false, 2)
  expect(models()).toEqual([])
  // Closing took the service out, so the hold time no longer counts and a third request goes out
  // at once.
  tell(true, 2)
  await expect.poll(() => fetches.length).toBe(3)
  tell(false, 2)
  // This answer says `open: true`, but the store has the account closed by now, and that decides.
  fetches[2]?.([{ id: 'late' }])
  // Gives the late answer a full turn of the event loop, since polling can't show that nothing
  // happens.
  await new Promise(resolve => setTimeout(resolve))
  expect(models()).toEqual([])
})
