/*
 * Watches one turn's model from construction on, and sends a progress event when it must be loaded
 * and another when it is ready. It asks every half second until the model is loaded, the caller
 * stops it, or five minutes have passed. The awaited mark in the shared models is set and cleared
 * in step with `loading`.
 */
import type { TurnEvent } from '../../../shared/chat/turn-events'
import { translate } from '../../../shared/texts/translate'
import type { LocalModels } from './models'

const askEvery = 500
const longestLoad = 5 * 60_000

/** Tells the user while a turn waits for its model to be loaded. */
export class LoadWatch {
  /** The wait is on show. */
  loading = false
  private stopped = false
  private readonly since = Date.now()

  constructor(
    private readonly models: Pick<LocalModels, 'isLoading' | 'isLoaded' | 'setAwaited' | 'lastLoadMs' | 'keepLoadTime'>,
    private readonly origin: string,
    private readonly model: string,
    private readonly emit: (event: TurnEvent) => void,
  ) {
    void this.watch()
  }

  /** To be called when the answer begins, or the turn ends without one. */
  stop(): void {
    if (this.loading) this.models.setAwaited(this.origin, this.model, false)
    this.loading = false
    this.stopped = true
  }

  private async watch(): Promise<void> {
    const { models, origin, model, since } = this
    // Only a plain false counts as not loaded; with any other answer nothing is shown.
    const mustLoad = models.isLoading(origin, model) || (await models.isLoaded(origin, model)) === false
    if (!mustLoad || this.stopped) return
    this.loading = true
    models.setAwaited(origin, model, true)
    const eta = models.lastLoadMs(origin, model)
    const label = translate('正在把模型加载到显卡')
    this.emit({ type: 'progress', label, since, stage: 'load', ...(eta !== undefined && { eta }) })

    while (Date.now() - since < longestLoad) {
      await new Promise(wait => setTimeout(wait, askEvery))
      const loaded = !this.stopped && (await models.isLoaded(origin, model))
      // The turn may have ended during either wait, and must then get no late ready event.
      if (this.stopped) return
      if (!loaded) continue
      models.keepLoadTime(origin, model, Date.now() - since)
      this.stop()
      this.emit({
        type: 'progress',
        label: translate('模型已就绪，正在生成'),
        since,
        until: Date.now(),
        stage: 'ready',
      })
      return
    }
    // Out of time: the wait disappears without a ready event, and no load time is kept.
    this.stop()
  }
}
