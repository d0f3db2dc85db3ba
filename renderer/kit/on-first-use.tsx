/**
 * Screens, tabs, dialogs and cards whose code is fetched when they are first drawn. Not React's `lazy`: that holds
 * back what has come for up to 300 ms, and these files come from the disk in a few.
 */
import { type ComponentProps, type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { Guard, GuardNote } from './Guard'

/** Any component fits, whatever it takes. */
// biome-ignore lint/suspicious/noExplicitAny: neither unknown nor never stands for "any properties"
type AnyComponent = ComponentType<any>

interface LateComponent<Props> {
  (props: Props): ReactNode
  /** Fetches it ahead, where the first use must not wait even for a frame. Never rejects. */
  preload(): Promise<void>
}

const preloads = new Set<() => Promise<void>>()
const underWay = new Set<Promise<void>>()

/**
 * `onFirstUse(() => import('./AboutPage'), 'AboutPage')` is that component, under a `Guard`. It draws nothing until its
 * code has come, and from then on at once. Its stylesheets come with it: it can't count on those of other late ones.
 */
export function onFirstUse<Name extends string, Module extends Record<Name, AnyComponent>>(
  load: () => Promise<Module>,
  name: Name,
): LateComponent<ComponentProps<Module[Name]>> {
  let Loaded: AnyComponent | undefined
  let loading: Promise<void> | undefined

  function preload(): Promise<void> {
    loading ??= watched(
      load().then(
        module => {
          Loaded = module[name]
        },
        error => {
          loading = undefined // the next one who asks tries again
          console.error(`${name} failed to load`, error)
        },
      ),
    )
    return loading
  }

  // biome-ignore lint/correctness/noComponentHookFactories: made once for each screen, when its door is imported
  function Late(props: ComponentProps<Module[Name]>) {
    const [stage, setStage] = useState<'waiting' | 'here' | 'failed'>(Loaded ? 'here' : 'waiting')
    useEffect(() => {
      if (stage === 'waiting') void preload().then(() => setStage(Loaded ? 'here' : 'failed'))
    }, [stage])
    if (!Loaded) return stage === 'failed' && <GuardNote onRetry={() => setStage('waiting')} />
    return (
      <Guard>
        <Loaded {...props} />
      </Guard>
    )
  }

  preloads.add(preload)
  return Object.assign(Late, { preload })
}

function watched(loading: Promise<void>): Promise<void> {
  underWay.add(loading)
  return loading.finally(() => underWay.delete(loading))
}

/** Resolves when nothing in the window waits for its code any more, and all of it has been painted. */
export async function wholeWindowPainted(): Promise<void> {
  do {
    await Promise.all(underWay)
    await new Promise(painted => requestAnimationFrame(() => requestAnimationFrame(painted)))
  } while (underWay.size > 0) // what came has asked for parts of its own
}

/** Fetches all that the imported modules have named, and what that names in turn: a test can then draw at once. */
export async function preloadAll(): Promise<void> {
  for (const preload of preloads) await preload()
}
