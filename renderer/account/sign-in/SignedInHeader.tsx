/*
 * Draws the settings section for an account that is signed in: a badge with a letter, the address,
 * a tag for admins, the date of registration and the button that signs out.
 */
import type { AccountView } from '../../../shared/account/account'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatDate } from '../../content/texts/time-labels'
import { SettingsSection } from '../../kit/forms/SettingRow'
import { SignOutIcon } from '../../kit/icons'
import { ipcClient, showToast } from '../../state'
import './sign-in.css'

/**
 * An undefined email becomes an empty string, and the badge then shows a question mark. Spreading
 * the string takes its first whole code point: "anna" gives "A", and a surrogate pair is not cut
 * in half.
 */
export function SignedInHeader({ view: { email = '', admin, createdAt } }: { view: AccountView }) {
  // The toast waits until the logout has resolved. The promise is returned, so ActionButton also
  // gets a rejection, and no toast is shown then.
  const signOut = () => ipcClient.accountLogout().then(() => showToast(translate('已退出登录')))
  return (
    <SettingsSection title={translate('Tavrin 账号')}>
      <div className="signed-in">
        <span className="signed-in-badge" aria-hidden>
          {[...email][0]?.toUpperCase() ?? '?'}
        </span>
        <div>
          <p>
            <b className="ell">{email}</b>
            {admin && <span className="tag">{translate('管理员')}</span>}
          </p>
          {createdAt ? <span className="s-hint">{translate('{0} 注册', formatDate(createdAt))}</span> : null}
        </div>
        <ActionButton variant="ghost" icon={<SignOutIcon />} action={signOut}>
          {translate('退出登录')}
        </ActionButton>
      </div>
    </SettingsSection>
  )
}
