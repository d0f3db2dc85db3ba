/** What a window knows of a conversation's tab in the built-in browser. */
export interface BrowserTabState {
  convId: string
  /** Empty when the page is gone; so is the title. */
  url: string
  title: string
  loading: boolean
  canBack: boolean
  canForward: boolean
  /** The user has taken the tab over, or is asked to do something in it. */
  held: boolean
  /** What the user is asked to do. */
  ask?: string
}
