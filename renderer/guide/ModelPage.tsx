import { useState } from 'react'
import { translate } from '../../shared/texts/translate'
import { classNames } from '../kit/class-names'
import { TextInput } from '../kit/TextInput'
import { chosenModel, nextButton } from './next-button'
import type { Guide } from './use-guide'
import './ModelPage.css'

export function ModelPage({ guide }: { guide: Guide }) {
  const [query, setQuery] = useState('')
  const { models } = guide.check
  const wanted = query.toLowerCase()
  const found = models.filter(id => id.toLowerCase().includes(wanted))
  const chosen = chosenModel(guide)
  return (
    <>
      <h1>{translate('选择默认模型')}</h1>
      <p className="guide-lead">{translate('新对话默认用它，随时可以在输入框里切换。')}</p>
      {models.length > 8 && (
        <TextInput
          type="search"
          className="model-search"
          aria-label={translate('搜索模型…')}
          placeholder={translate('搜索模型…')}
          value={query}
          onChange={setQuery}
          onKeyDown={event => event.key === 'Enter' && event.preventDefault()}
        />
      )}
      <div className="model-rows" role="radiogroup" aria-label={translate('默认模型')}>
        {found.map(id => (
          <label
            key={id}
            className={classNames('model-row', id === chosen && 'on')}
            onDoubleClick={() => setTimeout(nextButton(guide).press, 120)}
          >
            <input type="radio" name="model" checked={id === chosen} onChange={() => guide.change({ model: id })} />
            <span className="ell">{id}</span>
          </label>
        ))}
        {found.length === 0 && <p>{translate('没有找到')}</p>}
      </div>
    </>
  )
}
