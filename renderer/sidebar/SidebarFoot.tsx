import { translate } from '../../shared/texts/translate'
import { Avatar } from '../content/Avatar'
import { IconButton } from '../kit/IconButton'
import { SettingsIcon } from '../kit/icons'
import { modKeyLabel, openSettings, setProfileOpen, useStore } from '../state'
import { TodayTokens } from './TodayTokens'
import { UpdateNote } from './UpdateNote'
import './SidebarFoot.css'

/** Who uses the program, and the way to the settings. */
export function SidebarFoot() {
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
