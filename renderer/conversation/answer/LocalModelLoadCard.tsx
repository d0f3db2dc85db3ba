/*
 * Draws the wait for a local model as a status card with title, seconds, progress bar and hint. A
 * ticking clock drives it until the stage is ready; then until fixes the time and the hint goes
 * away. The duration of an earlier load, eta, decides the pace, the wording of the time and
 * whether the bar can show a guess.
 */
import { translate } from '../../../shared/texts/translate'
import { loadSeconds } from '../../content/local/readiness'
import { useClock } from '../../content/texts/clock'
import { classNames } from '../../kit/class-names'
import { ChipIcon, DoneIcon } from '../../kit/icons'
import { ProgressBar } from '../../kit/ProgressBar'
import type { LoadProgress } from './load-progress'
import './LocalModelLoadCard.css'

const titles = {
  load: '正在把模型加载到显卡',
  'kilnor-start': '正在启动 Kilnor',
  'kilnor-load': '正在加载 Kilnor 的模型',
  ready: '模型已就绪，开始回答',
}

/**
 * The stage load takes the ollama texts, both kilnor stages take engine; ready shows no hint.
 */
const hints = {
  engine: {
    slow: '比上次久一些：硬盘可能正忙，或者内存被别的程序占着（关掉浏览器等大程序会快些）',
    usual: '这期间电脑可能会卡一会儿；加载好后会一直留着，闲置一段时间才卸载',
    first: '第一次要 1–3 分钟，这期间电脑可能会卡一会儿；加载好后会一直留着，接下来的回答不用再等',
  },
  ollama: {
    slow: '比上次久一些：显卡可能被别的程序占着，或者 Ollama 正在腾出显存',
    usual: '模型放进显卡后会保留一段时间，接下来的回答不用再等',
    first: '第一次加载会久一点；之后会在显卡里保留一段时间，接下来的回答不用再等',
  },
}

/** While an answer waits for its model to be loaded on this computer. */
export function LocalModelLoadCard({ progress: { stage, since, until, eta } }: { progress: LoadProgress }) {
  const ready = stage === 'ready'
  const now = useClock(!ready, 250)
  // Without since this is 0. The clamp keeps a since later than the last clock reading from giving
  // negative seconds.
  const elapsed = Math.max(0, (until ?? now) - (since ?? now))
  // With an eta of 10000 ms, 15000 is still usual and 15001 is slow; a missing or zero eta counts
  // as first.
  const pace = !eta ? 'first' : elapsed > 1.5 * eta ? 'slow' : 'usual'
  const title = translate(titles[stage])
  return (
    <div className={classNames('load-card', ready && 'ready')} role="status">
      {ready ? <DoneIcon weight="fill" /> : <ChipIcon />}
      <b className={classNames(!ready && 'shimmer')}>{title}</b>
      {/* A screen reader would read out every second. */}
      <span className="num" aria-hidden={!ready}>
        {ready ? translate('用了 {0} 秒', loadSeconds(elapsed)) : timeSoFar(elapsed, eta)}
      </span>
      <ProgressBar done={ready ? 1 : eta ? guessedShare(elapsed, eta) : undefined} />
      {!ready && <p>{translate(hints[stage === 'load' ? 'ollama' : 'engine'][pace])}</p>}
    </div>
  )
}

function timeSoFar(elapsed: number, eta: number | undefined): string {
  const seconds = Math.floor(elapsed / 1000)
  return eta ? translate('{0} 秒 · 上次 {1} 秒', seconds, loadSeconds(eta)) : translate('{0} 秒', seconds)
}

/** Nobody tells how far a load is. The bar slows down towards last time's end, and never claims to be there. */
function guessedShare(elapsed: number, eta: number): number {
  // At elapsed = eta this gives 1 - e^-2.2, about 0.89; the cap of 0.94 is met near 1.28 times
  // eta.
  return Math.min(0.94, 1 - Math.exp((-2.2 * elapsed) / eta))
}
