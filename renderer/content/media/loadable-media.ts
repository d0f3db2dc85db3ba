import { getStoreState, ipcClient } from '../../state'

/**
 * What lies on this computer, or in the address itself. All else is asked of a stranger, who reads the address: a page
 * could have the model put into it what it knows. So the user decides, and the window's own policy lets nothing past.
 */
export const isHere = (address: string) => /^(?:zivel-file|data):/i.test(address)

export const mayLoad = (address: string) => isHere(address) || getStoreState().fromWeb.has(address)

/** A medium's address as `src` and `fetch` need it. */
export function loadableMedium(address: string): string {
  return !isHere(address) && mayLoad(address) ? ipcClient.fromWeb(address) : ipcClient.loadable(address)
}

/** To be called before the nodes reach the page, or it would ask for addresses that it can't load. */
export function makeMediaLoadable(nodes: DocumentFragment): void {
  for (const media of nodes.querySelectorAll('.media [src]')) {
    media.setAttribute('src', loadableMedium(media.getAttribute('src') ?? ''))
  }
}
