/*
 * Shows a card when an update can be installed or downloaded, and uses localStorage to keep a
 * version from being announced again once the user has reacted to it. The store's update passes
 * `canBeHad`, a delayed check against the stored version sets `due`, and the card is open while
 * `due` equals the current version.
 */
import { useEffect, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import type { UpdateState } from '../../shared/updates'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { CloseIcon } from '../kit/icons'
import { useLingerValue } from '../kit/motion/use-linger'
import { installUpdateAndRestart, ipcClient, useStore } from '../state'
import './UpdatePrompt.css'

/** The last version that was told of. */
const toldKey = 'tavrin.updatePrompted'

/** Tells once of every new version that can be had. */
export function UpdatePrompt() {
  const news = useStore(({ update }) => (update && canBeHad(update) ? update : null))
  const auto = useStore(({ settings }) => settings?.update.auto !== false)
  const version = news?.version ?? ''
  const [due, setDue] = useState('')
  // When a newer version replaces the announced one, `due` still holds the old number, so the card
  // closes until the timer has checked the new one.
  const open = news !== null && due === version
  // Holds on to the last update for 260 ms after closing, so that the card still has its text
  // while it leaves.
  const shown = useLingerValue(open ? news : null, 260)

  useEffect(() => {
    // A version that changes within the 1.5 seconds cancels this wait and starts another. Without
    // news the version is an empty string, and `open` stays false whatever `due` becomes.
    const timer = setTimeout(() => setDue(localStorage.getItem(toldKey) === version ? '' : version), 1500)
    return () => clearTimeout(timer)
  }, [version])

  if (!shown) return null
  const remember = () => localStorage.setItem(toldKey, version)
  const close = () => {
    remember()
    setDue('')
  }
  return (
    <div className={classNames('update-prompt', !open && 'leaving')} role="status">
      <header>
        <b>{translate(shown.manual ? 'Tavrin {0} 可以更新了' : 'Tavrin {0} 已准备好', shown.version ?? '')}</b>
        <IconButton size="sm" tip={translate('稍后')} onClick={close}>
          <CloseIcon />
        </IconButton>
      </header>
      <ul>
        {releaseNoteLines(shown.notes).map(line => (
          <li key={line}>{line}</li>
        ))}
      </ul>
      <footer>
        {!shown.manual && auto && <small>{translate('退出时也会自动装上')}</small>}
        <Button size="sm" variant="ghost" onClick={close}>
          {translate('稍后')}
        </Button>
        {shown.manual ? (
          <Button
            size="sm"
            variant="primary"
            onClick={() => {
              void ipcClient.updatePage()
              close()
            }}
          >
            {translate('去下载')}
          </Button>
        ) : (
          <Button
            size="sm"
            variant="primary"
            onClick={() => {
              remember() // the card stays in case the user changes their mind
              void installUpdateAndRestart()
            }}
          >
            {translate('重启更新')}
          </Button>
        )}
      </footer>
    </div>
  )
}

/**
 * A version that is merely available counts only if the user has to download it by hand; otherwise
 * the prompt waits until it is ready.
 */
function canBeHad({ version, phase, manual }: UpdateState): boolean {
  return Boolean(version) && (phase === 'ready' || (phase === 'available' && manual === true))
}

/** The first lines of the release notes, without their bullets. */
function releaseNoteLines(notes = ''): string[] {
  // A bullet needs white space after it to be cut: "- Smaller" becomes "Smaller", but "-5 MB"
  // stays whole. Blank lines go before the slice, so they do not use up the three places.
  const lines = notes.split('\n').map(line => line.replace(/^\s*[·•*-]\s+/, '').trim())
  return lines.filter(Boolean).slice(0, 3)
}
