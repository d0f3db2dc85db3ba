/*
 * Gathers the account exports: sign-in and redeeming hooks, and a settings page imported
 * dynamically through onFirstUse.
 */
import { onFirstUse } from '../kit/on-first-use'

export { type EmailSignIn, useEmailSignIn } from './sign-in/use-email-sign-in'
export { type Redeeming, useRedeeming } from './wallet/use-redeeming'

export const AccountSettingsPage = onFirstUse(() => import('./AccountSettingsPage'), 'AccountSettingsPage')
