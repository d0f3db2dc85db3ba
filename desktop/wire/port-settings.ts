/** What the program tells a page's port before anything else runs in the page. */
export interface PortSettings {
  /** Proves to the server which page is speaking. */
  token: string
  /** Path of this run, under which lies what belongs to the user. */
  key: string
  platform: string
  titleBar: 'page' | 'system'
  /** For a page that brings none. */
  title: string
  /** Address of a picture that covers the page until it has painted. */
  veil: string | null
}
