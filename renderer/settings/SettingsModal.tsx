/*
 * Shows the settings page that the store's settingsTab names, and null there means closed. Tabs
 * don't switch the page themselves: a click calls openSettings, and the new address comes back
 * through the store, so clicks and calls from other screens take the same path. From the address
 * follow the tab, an optional detail for its page, and the direction in which the page slides in.
 */
import { type CSSProperties, useEffect, useRef, useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { chooseByKey } from '../kit/arrow-keys'
import { classNames } from '../kit/class-names'
import { IconButton } from '../kit/IconButton'
import { CloseIcon } from '../kit/icons'
import { Modal } from '../kit/layers/Modal'
import { GlideHighlight } from '../kit/motion/GlideHighlight'
import { useLingerValue } from '../kit/motion/use-linger'
import { closeSettings, openSettings, useStore } from '../state'
import { settingsTabs } from './settings-tabs'
import './SettingsModal.css'

/** Every setting, by area. Which page is open is part of the window's state, so that any screen can lead here. */
export function SettingsModal() {
  const address = useStore(state => state.settingsTab)
  const shown = useLingerValue(address, 240) // the page stays while the window fades
  return (
    <Modal className="settings" open={address !== null} onClose={closeSettings}>
      <SettingsWindow address={shown ?? 'general'} />
    </Modal>
  )
}

function SettingsWindow({ address }: { address: string }) {
  // Splits at the first colon only: "data:a:b" gives "data" and "a:b", and plain "data" leaves
  // detail undefined. The s flag lets a detail contain line breaks.
  const [tabId = '', detail] = address.split(/:(.*)/s)
  // An unknown id gives −1, which is raised to 0, so the first tab opens.
  const index = Math.max(
    0,
    settingsTabs.findIndex(({ id }) => id === tabId),
  )
  const way = useWay(index)
  const tab = settingsTabs[index]
  if (!tab) return null
  // The id is also the key of the heading and the panel, so another tab mounts them anew, while a
  // new detail for the same tab reaches the page already mounted.
  const { id, label, Page, wide } = tab
  return (
    <>
      <TabList current={id} />
      <section className="settings-main">
        <header>
          <h3 key={id}>{translate(label)}</h3>
          <IconButton tip={translate('关闭  Esc')} onClick={closeSettings}>
            <CloseIcon />
          </IconButton>
        </header>
        <div
          key={id}
          role="tabpanel"
          aria-label={translate(label)}
          className={classNames('settings-body', wide && 'wide')}
          style={{ '--way': way } as CSSProperties}
        >
          <Page detail={detail} />
        </div>
      </section>
    </>
  )
}

/** 1 when the page was reached downwards in the list, −1 upwards: it slides in from there. */
function useWay(index: number): number {
  // Keeps the direction with the index it was worked out for, so later renders of the same page
  // don't turn it round.
  const [last, setLast] = useState({ index, way: 1 })
  const way = index > last.index ? 1 : -1
  // Has to come before setLast, which renders again at once: going from 3 to 1 stores −1, and the
  // repeated render finds equal indexes and returns it. Without this exit the renders would never
  // end.
  if (index === last.index) return last.way
  setLast({ index, way })
  return way
}

function TabList({ current }: { current: string }) {
  const list = useRef<HTMLDivElement>(null)

  useEffect(() => {
    // "nearest" scrolls only when the tab is out of view, as it can be when the page was opened
    // from elsewhere.
    list.current?.querySelector(`[data-tab="${current}"]`)?.scrollIntoView({ block: 'nearest' })
  }, [current])

  // Only the selected tab can be reached with the Tab key; moving between tabs is left to
  // chooseByKey.
  return (
    <nav className="settings-nav">
      <h2>{translate('设置')}</h2>
      <div ref={list} role="tablist" aria-orientation="vertical" onKeyDown={chooseByKey}>
        {settingsTabs.map(({ id, label, icon: TabIcon }) => (
          <button
            key={id}
            type="button"
            role="tab"
            aria-selected={id === current}
            tabIndex={id === current ? 0 : -1}
            data-tab={id}
            className={classNames('settings-tab', id === current && 'on')}
            onClick={() => openSettings(id)}
          >
            <TabIcon />
            <span className="ell">{translate(label)}</span>
          </button>
        ))}
        <GlideHighlight item=".settings-tab" active=".settings-tab.on" />
      </div>
    </nav>
  )
}
