/*
 * Puts together the settings page of the local engine: an introduction, then either the status
 * card or the install card, as the state in the store demands. Opening the page asks for a fresh
 * state, and until there is one only the introduction stands there. An installed engine shows its
 * status unless a job runs or the user has asked for another size.
 */
import { useEffect, useState } from 'react'
import { type KilnorState, kilnorAddresses } from '../../../../shared/models/kilnor'
import type { ProviderEntry } from '../../../../shared/models/providers'
import { translate } from '../../../../shared/texts/translate'
import { OutsideLink } from '../../../content/OutsideLink'
import { Button } from '../../../kit/Button'
import { BackIcon } from '../../../kit/icons'
import { ipcClient, refreshKilnor, useStore } from '../../../state'
import { ProviderFrame } from '../ProviderFrame'
import { KilnorInstallCard } from './KilnorInstallCard'
import { KilnorStatusCard } from './KilnorStatusCard'
import './kilnor.css'

/** Our own engine needs no address and no key, but has to be installed and looked after. */
export function KilnorProviderEditor({ provider }: { provider: ProviderEntry }) {
  const state = useStore(({ kilnor }) => kilnor)
  // `void` drops the promise, because an effect may return nothing but a cleanup function.
  useEffect(() => void refreshKilnor(), [])
  const removal = state?.root
    ? translate(
        '只是从模型服务里拿掉，Tavrin 不再管它。装好的 Kilnor 和模型文件还在「{0}」，要腾出空间请自己删掉那个文件夹。',
        state.root,
      )
    : translate('只是从模型服务里拿掉。')
  const forget = () => ipcClient.kilnorForget().catch(() => {}) // the entry goes all the same
  return (
    <ProviderFrame provider={provider} removal={removal} beforeRemoval={forget}>
      <Introduction />
      {state && <Cards state={state} />}
    </ProviderFrame>
  )
}

function Introduction() {
  const { gitHub, repository } = kilnorAddresses
  return (
    <p className="kilnor-intro">
      {translate(
        'Kilnor 能在一台游戏电脑上跑 Qwen3.8-Flash-Next——125B 的混合专家模型：常用的专家放在显卡里，其余放在内存里，量化到 2–4 bit。Tavrin 帮你装好它，用到时自动启动、加载，闲置了自动卸载。它一次只回答一个请求。',
      )}{' '}
      {repository && <OutsideLink url={`${gitHub}/${repository}`} text="GitHub" />}
    </p>
  )
}

function Cards({ state }: { state: KilnorState }) {
  const { installed, job } = state
  const [changing, setChanging] = useState(false)
  const done = job?.stage === 'done'
  // Once the new size is in place the status card has to come back, which a `changing` left at
  // true would prevent. The effect hangs on the flag alone, so the user can open the choices again
  // while the finished job is still in the state.
  useEffect(() => {
    if (done) setChanging(false)
  }, [done])
  if (installed && !job?.running && !changing) {
    return <KilnorStatusCard state={state} onChangeSize={() => setChanging(true)} />
  }
  // The way back is offered only where a status card waits behind it, so not for a first install
  // nor during a running job.
  return (
    <>
      {changing && installed && !job?.running && (
        <Button className="kilnor-back" autoFocus variant="ghost" size="sm" onClick={() => setChanging(false)}>
          <BackIcon />
          {translate('不换了')}
        </Button>
      )}
      <KilnorInstallCard state={state} />
    </>
  )
}
