/*
 * Frames the guide's pages with the step bar, the way back and the main button, and moves the
 * focus as pages change. `useGuide` holds the answers and the current page; the page on show gets
 * that object whole, and `nextButton` derives from it what the main button says, does and whether
 * it is ready. The frame is one form, so Enter in a field and a click on the button end in the
 * same `press`.
 */
import { type ComponentType, useEffect, useRef } from 'react'
import { translate } from '../../shared/texts/translate'
import { Button } from '../kit/Button'
import { classNames } from '../kit/class-names'
import { BackIcon } from '../kit/icons'
import { CheckPage } from './CheckPage'
import { DonePage } from './DonePage'
import { KeyPage } from './KeyPage'
import { ModelPage } from './ModelPage'
import { NamePage } from './NamePage'
import { nextButton } from './next-button'
import { isAccountRoute } from './offered-models'
import { ServicePage } from './ServicePage'
import { type GuidePage, type Guide as GuideState, guidePages, useGuide } from './use-guide'
import './Guide.css'

/**
 * Typed by `GuidePage`, so a page added to that type without a view here fails to compile.
 */
const views: Record<GuidePage, ComponentType<{ guide: GuideState }>> = {
  name: NamePage,
  service: ServicePage,
  key: KeyPage,
  check: CheckPage,
  model: ModelPage,
  done: DonePage,
}

/** A page begins at what is chosen, else at what is missing. Who comes back to a complete one has had the key refused. */
const startTests: ((field: HTMLInputElement) => boolean)[] = [
  ({ checked }) => checked,
  ({ value }) => !value,
  ({ type }) => type === 'password',
  () => true,
]

/** Takes a new user from the name to a model that answers. */
export function Guide() {
  const guide = useGuide()
  const { page, way, leaving, finishing, goTo, finish } = guide
  const View = views[page]
  const place = guidePages.indexOf(page)
  const next = nextButton(guide)
  // On the account route, going back from the models skips the check page and lands on the
  // sign-in. On the first page `place - 1` is -1, which gives undefined and no back button.
  const before = page === 'model' && isAccountRoute(guide) ? 'key' : guidePages[place - 1]
  // Another service has another page for its key.
  const pageKey = page === 'key' ? `key ${guide.answers.service}` : page
  const view = useRef<HTMLDivElement>(null)
  const button = useRef<HTMLButtonElement>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: once for every page
  useEffect(() => {
    if (page === 'name') return // it waits until the window has come to rest
    const fields = [...(view.current?.querySelectorAll('input') ?? [])]
    // Mapping over the tests, not the fields, puts their order first. On the model page a checked
    // radio is found before the empty search box, although the box stands higher up.
    const field = startTests.map(test => fields.find(test)).find(Boolean)
    // A page without inputs begins at the main button. A disabled button can't take the focus,
    // which is why the next effect tries again once it is ready.
    const target = field ?? button.current
    target?.focus({ preventScroll: true })
    field?.select()
  }, [pageKey])
  useEffect(() => {
    // Steps in when the focus has fallen to the body, so that Enter goes on. Someone who is typing
    // in a field when the button becomes ready keeps their place.
    if (next.ready && page !== 'name' && document.activeElement === document.body) button.current?.focus()
  }, [next.ready, page])

  return (
    <form
      className={classNames('guide', `at-${page}`, finishing && 'finishing')}
      onSubmit={event => {
        // Without this the browser would submit the form itself and reload the window.
        event.preventDefault()
        next.press()
      }}
    >
      <div className="guide-column">
        <Steps done={place} />
        <div ref={view} key={pageKey} className={classNames('guide-page', way, leaving && 'leaving')}>
          <View guide={guide} />
        </div>
        <footer>
          {before && page !== 'done' && (
            <Button variant="ghost" className="guide-back" onClick={() => goTo(before)}>
              <BackIcon />
              {translate('返回')}
            </Button>
          )}
          {page === 'service' && (
            <Button variant="ghost" className="guide-later" onClick={finish}>
              {translate('稍后再说')}
            </Button>
          )}
          <Button ref={button} variant="primary" type="submit" className="guide-next" disabled={!next.ready}>
            {translate(next.label)}
          </Button>
        </footer>
      </div>
    </form>
  )
}

/** The last page is no step. */
const stepCount = guidePages.length - 1

/**
 * With six pages `stepCount` is 5. Index 2 is then announced as step 3 of 5, and the last page,
 * index 5, is held at 5 by `Math.min` while the bar is marked as gone.
 */
function Steps({ done }: { done: number }) {
  return (
    <div
      className={classNames('guide-steps', done === stepCount && 'gone')}
      role="img"
      aria-label={translate('第 {0} 步，共 {1} 步', Math.min(done + 1, stepCount), stepCount)}
    >
      {guidePages.slice(0, stepCount).map((page, i) => (
        <i key={page} className={classNames(i < done && 'done', i === done && 'on')} />
      ))}
    </div>
  )
}
