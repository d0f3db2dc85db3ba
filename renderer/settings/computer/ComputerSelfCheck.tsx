/*
 * Runs a check of computer control when the user asks for it and shows what came back. The result
 * is held in local state and has one shape for both outcomes: ok with the findings, or not ok with
 * an error text. A failed call is turned into that same shape, so the rendering needs no separate
 * error path.
 */
import { useState } from 'react'
import { translate } from '../../../shared/texts/translate'
import type { ComputerCheckResult } from '../../../shared/tools/computer'
import { ActionButton } from '../../content/ActionButton'
import { PictureButton } from '../../content/media/PictureButton'
import { Finding } from '../../kit/Finding'
import { SettingRow } from '../../kit/forms/SettingRow'
import { Collapse } from '../../kit/motion/Collapse'
import { cleanIpcError, ipcClient } from '../../state'

/** Shows whether it works on this computer, and the very picture that the model would get. */
export function ComputerSelfCheck() {
  // Undefined means that no check has finished yet, and keeps the Collapse closed.
  const [result, setResult] = useState<ComputerCheckResult>()
  // The catch sits on the call itself, so a rejection becomes an ordinary result and setResult
  // runs either way. An earlier result stays on the screen until the new one arrives.
  const check = async () => {
    setResult(await ipcClient.computerCheck().catch(error => ({ ok: false, error: cleanIpcError(error) })))
  }
  return (
    <>
      <SettingRow
        label={translate('检查一下')}
        hint={translate('看看 Tavrin 能不能在这台电脑上动鼠标键盘，以及模型现在会看到什么。不会点任何东西')}
      >
        <ActionButton action={check}>{translate('检查')}</ActionButton>
      </SettingRow>
      <Collapse open={result !== undefined}>
        <div className="computer-check" role="status">
          {result?.ok && <Findings {...result} />}
          {result?.ok === false && <Finding kind="bad" text={translate('没能控制这台电脑：{0}', result.error ?? '')} />}
        </div>
      </Collapse>
    </>
  )
}

/**
 * The uia field has three states: true gives the good line, false the warning, and undefined shows
 * neither. That is why it is compared with false instead of being negated.
 */
function Findings({ windows = 0, uia, control, admin, shot, size, hidden = [] }: ComputerCheckResult) {
  // With a control found, its kind and name are put into the sentence as proof; without one, a
  // general sentence stands in. The text is used only if uia is true.
  const named = control
    ? translate('认得出按钮：鼠标下面是{0}「{1}」', control.kind, control.name)
    : translate('认得出按钮和输入框（付款、删除、发送会先问你）')
  return (
    <>
      <Finding kind="good" text={translate('能控制鼠标和键盘，看得到 {0} 个窗口', windows)} />
      {uia && <Finding kind="good" text={named} />}
      {uia === false && (
        <Finding kind="warn" text={translate('暂时认不出按钮的名字：付款、删除、发送这类按钮可能不会先问你')} />
      )}
      {admin && <Finding kind="warn" text={translate('Tavrin 正以管理员身份运行')} />}
      {shot && <PictureButton src={shot} />}
      <p className="s-hint">
        {translate(
          '模型现在会看到的样子（{0}×{1}）。灰色的是没有允许的应用，Tavrin 自己的窗口也总是遮住。',
          size?.width ?? 0,
          size?.height ?? 0,
        )}
        {hidden.length > 0 && <span>{translate('遮住了：{0}', hidden.join(translate('、')))}</span>}
      </p>
    </>
  )
}
