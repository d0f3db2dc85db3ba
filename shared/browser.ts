/** The box in which a window shows a tab, in the pixels of its page. */
export interface BrowserRect {
  x: number
  y: number
  width: number
  height: number
}

/** What the user is asked above the page. */
export interface BrowserQuestion {
  /** "resend": to load the page again would send a form again. All others the page asks. */
  kind: 'alert' | 'confirm' | 'prompt' | 'beforeunload' | 'resend'
  text: string
  /** The text that a prompt offers. */
  offered?: string
  /** It has asked before, since the user's last press. */
  again?: true
}

/** How "beforeunload" is put. */
export const leaveQuestion = '离开这个网页？在上面填写的内容可能不会保存'

/** What a window knows of a conversation's tab in the built-in browser. */
export interface BrowserTabState {
  convId: string
  /** Names the page for its live picture. Empty when the page is gone; so are address and title. */
  pageId: string
  url: string
  title: string
  loading: boolean
  canBack: boolean
  canForward: boolean
  /** The user has taken the tab over, or is asked to do something in it. */
  held: boolean
  /** What the user is asked to do. */
  ask?: string
  /** The page stands still until the user has answered. */
  question?: BrowserQuestion
}
