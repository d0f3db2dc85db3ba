/** Ends the subscription that returned it. */
export type Off = () => void

/**
 * First argument of a bridge script. The script runs before any script of the page and puts an object of its own on
 * `window`; the page sees that object only.
 */
export interface PagePort {
  platform: string
  titleBar: 'page' | 'system'
  invoke(channel: string, ...args: unknown[]): Promise<unknown> // rejects with the handler's bare message
  send(channel: string, ...args: unknown[]): void
  on(channel: string, fn: (...args: never[]) => void): Off
  painted(): void
  pathForFile(f: File): Promise<string> // "" when unknown; files and folders; 2 ms
  loadable(address: string): string // zivel-file://att/x.png → what src and fetch need
  fromWeb(address: string): string // the same for a medium of the web, which is loaded as the page itself may not
  stored(src: string): string // and back
  live(box: HTMLElement, pageId: string): Off // canvas in the box, input and IME text sent back
}
