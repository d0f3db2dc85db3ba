/*
 * Shows either the email sign-in or, once signed in, the address and the balance, for the guide's
 * account route. The state and the requests live in the `signIn` and `card` objects handed in; the
 * components here draw them and pass typing and clicks back. Signing in has two stages on one
 * page, told apart by whether a code has been sent. Texts are chosen by small functions that
 * return untranslated words, which the caller translates.
 */
import { type AccountBilling, formatMoney } from '../../shared/account/account'
import { translate } from '../../shared/texts/translate'
import type { EmailSignIn, Redeeming } from '../account'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { TextInput } from '../kit/forms/TextInput'
import { DoneIcon } from '../kit/icons'
import { ipcClient } from '../state'
import { GuideField } from './GuideField'
import type { AccountRoute } from './use-account-route'
import './AccountPage.css'

/** Signing in, and what there is to spend. */
export function AccountPage({ account }: { account: AccountRoute }) {
  // `view` may still be undefined. It then counts as not signed in, and the email field is shown.
  const { view, signIn, card } = account
  // One error line serves both halves, so the error is taken from the half on show. An old sign-in
  // error can't appear beside the balance.
  const { error } = view?.signedIn ? card : signIn
  const billing = view?.billing
  return (
    <>
      <h1>{translate(view?.signedIn ? 'Tavrin 账号' : '登录 Tavrin 账号')}</h1>
      <p className="guide-lead">{translate(leadOf(view?.signedIn === true, billing))}</p>
      {view?.signedIn ? (
        <>
          <p className="guide-who">
            <DoneIcon weight="fill" />
            {translate('已登录')}
            <b>{view.email}</b>
          </p>
          {billing?.open && <Wallet card={card} billing={billing} />}
        </>
      ) : (
        <SignIn signIn={signIn} />
      )}
      {error && (
        <p className="guide-error" role="alert">
          {error}
        </p>
      )}
    </>
  )
}

/**
 * Being signed in isn't enough to use the built-in models. Missing billing counts the same as
 * billing that isn't open, and the user is then told to go on or pick another service.
 */
function leadOf(signedIn: boolean, billing: AccountBilling | undefined): string {
  if (!signedIn) return '用邮箱收验证码登录，第一次登录就是注册，不用设密码。'
  return billing?.open
    ? '内置模型按实际用量从余额里扣费，用多少扣多少。'
    : 'Tavrin 内置模型还没有对你开放。可以先进入 Tavrin，或者返回选择其他服务。'
}

function SignIn({ signIn }: { signIn: EmailSignIn }) {
  const { email, sentTo, code, step, wait, emailField, codeField } = signIn
  // Null means that no code has been sent yet. After that the address is plain text, and it can be
  // altered by going through `changeEmail`, so the code on screen belongs to the address shown
  // above it.
  if (sentTo === null) {
    return (
      <GuideField label="邮箱">
        <TextInput
          ref={emailField}
          type="email"
          value={email}
          placeholder="name@example.com"
          autoComplete="email"
          spellCheck={false}
          onChange={signIn.typeEmail}
        />
      </GuideField>
    )
  }
  // Changing the address and sending again are both held back while a `step` is under way. Sending
  // again also waits for the countdown: with `wait` at 30 the button is disabled and names 30
  // seconds, and at 0 it offers to resend.
  return (
    <>
      <GuideField label="邮箱">
        <p className="guide-sent">
          {sentTo}
          <Button variant="ghost" size="sm" disabled={step !== null} onClick={signIn.changeEmail}>
            {translate('换个邮箱')}
          </Button>
        </p>
      </GuideField>
      <GuideField label="验证码">
        <TextInput
          ref={codeField}
          className="guide-code"
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          value={code}
          onChange={signIn.typeCode}
        />
      </GuideField>
      <p className="guide-note">
        {translate('已发到你的邮箱，10 分钟内有效；没收到的话看看垃圾邮件')}
        <Button variant="ghost" size="sm" disabled={wait > 0 || step !== null} onClick={signIn.send}>
          {wait > 0 ? translate('{0} 秒后可以重新发送', wait) : translate('重新发送')}
        </Button>
      </p>
    </>
  )
}

/**
 * Rendered when billing is open. The button to buy a card needs a `buyUrl`, while the field for a
 * code is there either way, so a card that was bought elsewhere can be entered.
 */
function Wallet({ card, billing: { balance, buyUrl, pay } }: { card: Redeeming; billing: AccountBilling }) {
  // A code of nothing but spaces counts as empty and leaves the redeem button disabled, as does a
  // request that is still running.
  const { code, busy, type, redeem } = card
  return (
    <>
      <GuideField label="余额" hint={translate(walletHint(balance, pay))}>
        <p className="guide-balance">
          <span className={classNames('num', balance <= 0 && 'low')}>{formatMoney(balance)}</span>
          {buyUrl && (
            <Button size="sm" onClick={() => void ipcClient.openExternal(buyUrl)}>
              {translate('购买充值卡')}
            </Button>
          )}
        </p>
      </GuideField>
      <GuideField label="充值码">
        <div className="guide-card">
          <TextInput
            className="guide-code"
            value={code}
            placeholder="KPW-XXXX-XXXX-XXXX-XXXX"
            autoComplete="off"
            spellCheck={false}
            onChange={type}
            onEnter={redeem}
          />
          <Button disabled={busy || !code.trim()} onClick={redeem}>
            {translate(busy ? '正在兑换…' : '兑换')}
          </Button>
        </div>
      </GuideField>
    </>
  )
}

/**
 * Zero and a negative balance get the same words, that the built-in models can't be used yet.
 * Payment by Alipay is mentioned if `pay` lists it; with money left, the ways to pay don't matter
 * and the hint points to the settings.
 */
function walletHint(balance: number, pay: string[]): string {
  if (balance > 0) return '之后在「设置 → 账号」查看余额和明细、充值。'
  return pay.includes('alipay')
    ? '余额为 0 时用不了内置模型。可以现在兑换，也可以先继续，以后在「设置 → 账号」用支付宝扫码充值。'
    : '余额为 0 时用不了内置模型。可以现在兑换，也可以先继续，以后在「设置 → 账号」充值。'
}
