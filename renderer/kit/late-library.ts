import { useSyncExternalStore } from 'react'

/**
 * A large library that is fetched when it is first needed. Until it has come, its users show what they can without it.
 */
export class LateLibrary<Library> {
  private library: Library | undefined
  private loading: Promise<Library> | undefined

  constructor(private readonly load: () => Promise<Library>) {}

  /** Undefined until it is there; asking for it fetches it. */
  get current(): Library | undefined {
    if (!this.library) this.ready.catch(error => console.error('library failed to load', error))
    return this.library
  }

  get ready(): Promise<Library> {
    this.loading ??= this.load().then(
      library => {
        this.library = library
        return library
      },
      error => {
        this.loading = undefined // the next one who asks tries again
        throw error
      },
    )
    return this.loading
  }
}

/** Draws the component again once the library is there. */
export function useLateLibrary<Library>(library: LateLibrary<Library>): Library | undefined {
  return useSyncExternalStore(
    redraw => {
      let here = true
      library.ready.then(
        () => here && redraw(),
        () => {},
      )
      return () => {
        here = false
      }
    },
    () => library.current,
  )
}
