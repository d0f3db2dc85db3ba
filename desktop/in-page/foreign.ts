/** Runs in a foreign page, unseen by its own scripts. */

interface NavigateEvent extends Event {
  destination: { url: string }
  downloadRequest: string | null
}
declare const navigation: EventTarget

export function start(tellTitle: (title: string) => void): void {
  if (window !== top) return
  navigation.addEventListener('navigate', stayOnTheWeb as EventListener)
  watchTitle(tellTitle)
}

/** A link for another program leaves the page where it is. Downloads go on, to be refused and told. */
function stayOnTheWeb(event: NavigateEvent): void {
  if (event.downloadRequest === null && !/^(https?|about|data):/.test(event.destination.url)) event.preventDefault()
}

/** The browser itself only tells the title that a page has when it has loaded. */
function watchTitle(tell: (title: string) => void): void {
  let told: string | null = null
  const look = () => {
    if (document.title !== told) tell((told = document.title))
  }
  new MutationObserver(look).observe(document, { subtree: true, childList: true, characterData: true })
  addEventListener('pageshow', () => tell(document.title)) // also when it comes back from the history
}
