import { ipcClient } from '../../state/ipc'

/** To be called before the nodes reach the page, or it would ask for addresses that it can't load. */
export function makeMediaLoadable(nodes: DocumentFragment): void {
  for (const media of nodes.querySelectorAll('[src^="zivel-file:" i]')) {
    media.setAttribute('src', ipcClient.loadable(media.getAttribute('src') ?? ''))
  }
}
