/*
 * Signs a user in by a code sent to their email, in two rows that share one useEmailSignIn state.
 * While sentTo is null the first row takes an address; once it is set that row shows the address
 * as text and the code row slides open. Requests, the countdown and errors come from the hook, and
 * the rows just draw them.
 */
import { translate } from '../../../shared/texts/translate'
import { Button } from '../../kit/Button'
import { SettingRow, SettingsSection } from '../../kit/forms/SettingRow'
import { TextInput } from '../../kit/forms/TextInput'
import { Collapse } from '../../kit/motion/Collapse'
import { showToast } from '../../state'
import { ErrorLine } from '../parts/Notes'
import { type EmailSignIn, useEmailSignIn } from './use-email-sign-in'
import './sign-in.css'

/**
 * Stands outside the component, so the hook is given the same function on every render.
 */
const welcome = (isNew: boolean) => showToast(translate(isNew ? '注册好了，欢迎使用 Tavrin' : '已登录'), 'success')

export function EmailCodeLogin() {
  // Called once here and spread into both rows. A call in each row would give them separate
  // states, and sending in one would not open the other.
  const signIn = useEmailSignIn(welcome)
  return (
    <SettingsSection
      title={translate('Tavrin 账号')}
      desc={translate(
        '用邮箱收验证码登录，第一次登录就是注册，不用设密码。不登录也能照常使用；以后的内置模型和充值需要登录。账号只记你的邮箱和登录时间，对话只保存在这台电脑上。',
      )}
    >
      <EmailRow {...signIn} />
      <Collapse open={signIn.sentTo !== null}>
        <CodeRow {...signIn} />
      </Collapse>
      <ErrorLine error={signIn.error} />
    </SettingsSection>
  )
}

function EmailRow({ email, sentTo, step, emailField, typeEmail, send, changeEmail }: EmailSignIn) {
  // The way back to another address is blocked while any step runs, so the address can't be
  // changed under a request.
  if (sentTo !== null) {
    return (
      <SettingRow label={translate('邮箱')}>
        <span className="ell">{sentTo}</span>
        <Button variant="ghost" size="sm" disabled={step !== null} onClick={changeEmail}>
          {translate('换个邮箱')}
        </Button>
      </SettingRow>
    )
  }
  return (
    <SettingRow label={translate('邮箱')} hint={translate('第一次登录就是注册')}>
      <TextInput
        ref={emailField}
        className="address"
        type="email"
        value={email}
        placeholder="name@example.com"
        autoComplete="email"
        spellCheck={false}
        onChange={typeEmail}
        onEnter={send}
      />
      <Button variant="primary" disabled={!email.trim()} loading={step === 'send'} onClick={send}>
        {translate('发送验证码')}
      </Button>
    </SettingRow>
  )
}

/**
 * Sending again uses the same send as the first time, but is blocked while wait is above 0 or a
 * step runs; a wait of 42 shows 42 seconds left. The sign-in button needs at least 6 characters,
 * so it is disabled at 5.
 */
function CodeRow({ code, step, wait, codeField, typeCode, verify, send }: EmailSignIn) {
  return (
    <>
      <SettingRow label={translate('验证码')} hint={translate('已发到你的邮箱，10 分钟内有效；没收到的话看看垃圾邮件')}>
        <TextInput
          ref={codeField}
          className="sign-in-code"
          value={code}
          inputMode="numeric"
          autoComplete="one-time-code"
          placeholder="000000"
          onChange={typeCode}
          onEnter={verify}
        />
        <Button variant="primary" disabled={code.length < 6} loading={step === 'verify'} onClick={verify}>
          {translate('登录')}
        </Button>
      </SettingRow>
      <Button
        className="sign-in-again num"
        variant="ghost"
        size="sm"
        disabled={wait > 0 || step !== null}
        loading={step === 'send'}
        onClick={send}
      >
        {wait > 0 ? translate('{0} 秒后可以重新发送', wait) : translate('重新发送验证码')}
      </Button>
    </>
  )
}
