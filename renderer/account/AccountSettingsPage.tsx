import { useEffect } from 'react'
import { translate } from '../../shared/texts/translate'
import { SettingRow, SettingsSection } from '../kit/forms/SettingRow'
import { onFirstUse } from '../kit/on-first-use'
import { ipcClient, useStore } from '../state'
import { EmailCodeLogin } from './sign-in/EmailCodeLogin'
import { SignedInHeader } from './sign-in/SignedInHeader'
import { BalanceSection } from './wallet/BalanceSection'

const AdminSection = onFirstUse(() => import('./admin/AdminSection'), 'AdminSection')

/** What is paid by phone, or was credited though its answer got lost, shows after this time. */
const lookEveryMs = 10_000

/** Who is signed in and what they can spend; for those who run the service, all of it. */
export function AccountSettingsPage() {
  const view = useStore(state => state.account)

  useEffect(() => {
    const look = () => void ipcClient.accountCheck().catch(() => {}) // what it finds comes as news; else the page stays
    look()
    const timer = setInterval(look, lookEveryMs)
    return () => clearInterval(timer)
  }, [])

  if (!view) return null
  if (!view.available) {
    return (
      <SettingsSection title={translate('Tavrin 账号')}>
        <SettingRow
          label={translate('账号服务还没开通')}
          hint={translate('开通以后在这里用邮箱登录。现在不登录也能照常使用。')}
        />
      </SettingsSection>
    )
  }
  if (!view.signedIn) return <EmailCodeLogin />
  return (
    <>
      <SignedInHeader view={view} />
      {view.billing?.open && <BalanceSection billing={view.billing} />}
      {view.admin && <AdminSection />}
    </>
  )
}
