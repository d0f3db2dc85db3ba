/** The panel beside the chat. */

export { SidePanel } from './SidePanel'
