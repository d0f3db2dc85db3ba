import { OpenOutsideIcon } from '../kit/icons'
import { ipcClient } from '../state'

/** Opens a page in the user's own browser. */
export function OutsideLink({ url, text }: { url: string; text: string }) {
  return (
    <button type="button" className="link-button" onClick={() => void ipcClient.openExternal(url)}>
      {text}
      <OpenOutsideIcon />
    </button>
  )
}
