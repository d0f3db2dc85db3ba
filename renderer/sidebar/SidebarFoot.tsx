/*
 * Draws the foot of the sidebar: the update note, the user's row with today's tokens, and the
 * button for the settings. The name comes from the settings, the tokens from the usage book and a
 * clock, each read where it is shown.
 */
import { dayKey, formatCompact } from '../../shared/basics/format'
import { translate } from '../../shared/texts/translate'
import { useClock } from '../content/texts/clock'
import { Avatar } from '../content/user/Avatar'
import { IconButton } from '../kit/IconButton'
import { SettingsIcon } from '../kit/icons'
import { modKeyLabel, openSettings, setProfileOpen, sumUsage, totalTokens, useStore, useUsageStats } from '../state'
import { UpdateNote } from './UpdateNote'
import './SidebarFoot.css'

/** Who uses the program, and the way to the settings. */
export function SidebarFoot() {
  // Undefined before the settings are there, and empty for a name made of spaces. In both cases
  // the row falls back to a general label.
  const name = useStore(({ settings }) => settings?.userName.trim())
  return (
    <>
      <UpdateNote />
      <div className="sb-foot">
        <button
          type="button"
          className="user-row"
          data-tip={translate('个人资料与 token 用量')}
          onClick={() => setProfileOpen(true)}
        >
          <Avatar />
          <span className="user-row-text">
            <b className="ell">{name || translate('我的')}</b>
            <TodayTokens />
          </span>
        </button>
        <IconButton tip={translate('设置  {0}+,', modKeyLabel())} onClick={() => openSettings()}>
          <SettingsIcon />
        </IconButton>
      </div>
    </>
  )
}

/** What was used today; it moves with every answer. */
function TodayTokens() {
  // Read here and not in `SidebarFoot`, so that new usage redraws this line alone.
  const book = useUsageStats()
  const today = dayKey(useClock(true, 60_000)) // a window that stays open sees many mornings
  if (!book) return null
  // Only today's key is passed in, so the sum starts anew when the day changes.
  const tokens = totalTokens(sumUsage(book, [today]).all)
  return (
    <small className="num ell">
      {tokens > 0 ? translate('今日 {0} tokens', formatCompact(tokens)) : translate('今天还没用过')}
    </small>
  )
}
