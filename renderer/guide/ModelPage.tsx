/*
 * Lets the user pick the default model from those the guide offers, narrowed by a search box when
 * the list is long. The choice goes into the guide's answers, while the search text stays local
 * and is forgotten with the page. A double click on a row chooses it and goes on, as the main
 * button would.
 */
import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { TextInput } from '../kit/forms/TextInput'
import { nextButton } from './next-button'
import { chosenModel, isAccountRoute, offeredModels } from './offered-models'
import type { Guide } from './use-guide'
import './ModelPage.css'

export function ModelPage({ guide }: { guide: Guide }) {
  // The search box appears from nine models on. Enter in it is held back, since it would submit
  // the form around the page and leave with whatever is chosen.
  const [query, setQuery] = useState('')
  const models = offeredModels(guide)
  const wanted = query.toLowerCase()
  // Matches any part of the id or the name, whatever the case: "MINI" finds an id ending in
  // "-mini". An empty search matches everything, so the full list is the starting point.
  const found = models.filter(({ id, name }) => [id, name].some(text => text.toLowerCase().includes(wanted)))
  // Asked of the full offer, not of `found`, so a search that hides the chosen model doesn't
  // change the choice.
  const chosen = chosenModel(guide)?.id
  // On a double click the first click has already chosen the row. The wait of 120 ms before
  // `press` lets that choice be seen before the page leaves.
  return (
    <>
      <h1>{translate('选择默认模型')}</h1>
      <p className="guide-lead">
        {translate(
          isAccountRoute(guide)
            ? '新对话默认用它，随时可以在输入框里切换。价格是每百万 tokens 的输入 / 输出。'
            : '新对话默认用它，随时可以在输入框里切换。',
        )}
      </p>
      {models.length > 8 && (
        <TextInput
          type="search"
          className="guide-model-search"
          aria-label={translate('搜索模型…')}
          placeholder={translate('搜索模型…')}
          value={query}
          onChange={setQuery}
          onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
        />
      )}
      <div className="guide-models" role="radiogroup" aria-label={translate('默认模型')}>
        {found.map(({ id, name, price }) => (
          <label
            key={id}
            className={classNames('guide-model', id === chosen && 'on')}
            onDoubleClick={() => setTimeout(nextButton(guide).press, 120)}
          >
            <input
              type="radio"
              className="radio"
              name="model"
              checked={id === chosen}
              onChange={() => guide.change({ model: id })}
            />
            <span className="ell">{name}</span>
            {price && <small className="num">{price}</small>}
          </label>
        ))}
        {found.length === 0 && <p>{translate('没有找到')}</p>}
      </div>
    </>
  )
}
