/*
 * Walks through the rendered guide as a user would and judges it by its heading, its main button
 * and the settings left in the store. start fills the store and sets up the fake bridge before it
 * renders; goOn then submits a page and waits for the next heading. Each test is one unbroken
 * path, so a step works only after those before it.
 */
import { act, cleanup, fireEvent, render, screen, waitFor } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import type { AccountView } from '../../shared/account/account'
import { settingsDefaults } from '../../shared/settings/settings'
import { fakeBridge } from '../../tests/fake-bridge'
import { getStoreState, setStoreState } from '../state'
import { Guide } from './Guide'

afterEach(cleanup)

const next = () => document.querySelector<HTMLButtonElement>('.guide-next') as HTMLButtonElement
const heading = () => screen.getByRole('heading').textContent

/**
 * The event is sent straight to the button, so it goes out even where the button is disabled; that
 * state needs an expectation of its own.
 */
async function goOn(title: string) {
  fireEvent.submit(next())
  await waitFor(() => expect(heading()).toBe(title))
}

/**
 * onboarded starts as false in any case, while answers can replace the fake setSettings and
 * account the signed-out view.
 */
function start(account: Partial<AccountView>, answers: Parameters<typeof fakeBridge>[0] = {}) {
  const main = fakeBridge({ setSettings: () => true, ...answers })
  const view = { available: true, signedIn: false, ...account }
  setStoreState(() => ({ account: view, settings: { ...settingsDefaults, onboarded: false } }))
  render(<Guide />)
  return main
}

test('a service needs what it is reached by, and Later ends the guide without one', async () => {
  start({ available: false }, { listModels: () => Promise.reject(new Error('401')) })
  await goOn('连接一个模型服务')
  expect(screen.queryByText('Tavrin 账号')).toBeNull()
  expect(next().disabled).toBe(true)
  // False means that a handler has called preventDefault on the key press; that the service was
  // chosen shows in the button on the next line.
  expect(fireEvent.keyDown(screen.getByLabelText(/中转站/), { key: 'Enter' })).toBe(false) // it does not go on as well
  expect(next().disabled).toBe(false)
  await goOn('填入接口地址和 Key')
  fireEvent.change(screen.getByLabelText('API Key'), { target: { value: 'key' } })
  expect(next().disabled).toBe(true)
  fireEvent.change(screen.getByLabelText('接口地址'), { target: { value: 'https://relay.test' } })
  expect(next().disabled).toBe(false)
  expect(document.activeElement).toBe(screen.getByLabelText('接口地址'))
  await goOn('检测这个服务')
  // The rejected listing leaves no model to try, so the check fails before it is usable and the
  // button leads back.
  await waitFor(() => expect(next().textContent).toBe('返回修改'))
  await goOn('填入接口地址和 Key')
  await waitFor(() => expect(document.activeElement).toBe(screen.getByLabelText('API Key'))) // it was refused
  fireEvent.click(screen.getByText('返回'))
  await waitFor(() => expect(heading()).toBe('连接一个模型服务'))
  fireEvent.click(screen.getByText('稍后再说'))
  await waitFor(() =>
    expect(getStoreState().settings).toMatchObject({ onboarded: true, introSeen: true, providers: [] }),
  )
})

test('a pasted code signs in by itself; an account that may not buy yet can still go on', async () => {
  const signedIn = { available: true, signedIn: true, email: 'a@b.test', billing: { open: false, balance: 0, pay: [] } }
  const main = start({}, { accountSend: () => ({ resendIn: 60 }), accountVerify: () => signedIn })
  await goOn('连接一个模型服务')
  fireEvent.click(screen.getByLabelText(/Tavrin 账号/))
  await goOn('登录 Tavrin 账号')
  const email = screen.getByLabelText('邮箱')
  fireEvent.change(email, { target: { value: 'a@b' } })
  fireEvent.submit(next())
  await screen.findByText('邮箱格式不对')
  fireEvent.change(email, { target: { value: 'a@b.test ' } })
  fireEvent.submit(next())
  // Only digits count and six are kept: "12 34-56 7" gives 1234567, then 123456. No submit
  // follows, so the change itself must start the sign-in.
  fireEvent.change(await screen.findByLabelText('验证码'), { target: { value: '12 34-56 7' } })
  await waitFor(() => expect(main.callsOf('accountVerify')).toEqual([['a@b.test', '123456']]))
  expect(main.callsOf('accountSend')).toEqual([['a@b.test']])
  expect(screen.getByText(/秒后可以重新发送/).closest('button')?.disabled).toBe(true)

  // With billing closed and no models, accountButton neither waits for a list nor leads to the
  // model page, but offers to finish.
  act(() => setStoreState(() => ({ account: signedIn })))
  await waitFor(() => expect(next().textContent).toBe('先进入 Tavrin'))
  fireEvent.submit(next())
  await waitFor(() => expect(getStoreState().settings).toMatchObject({ onboarded: true, defaultModel: null }))
})
