import { type ReactNode, useRef } from 'react'
import { translate } from '../../shared/texts/translate'
import { IconButton } from '../kit/IconButton'
import { AddIcon } from '../kit/icons'
import { addFiles } from './attachments'
import { ModelMenu } from './ModelMenu'
import { SearchToggles } from './SearchToggles'
import './ComposerBar.css'

/** Under the text: what goes along with it at the left, who answers and how at the right. */
export function ComposerBar({ children }: { children: ReactNode }) {
  const files = useRef<HTMLInputElement>(null)
  return (
    <div className="composer-bar">
      <div className="bar-left">
        <IconButton tip={translate('添加图片或文件')} onClick={() => files.current?.click()}>
          <AddIcon />
        </IconButton>
        <input
          ref={files}
          type="file"
          multiple
          hidden
          onChange={({ currentTarget }) => {
            addFiles([...(currentTarget.files ?? [])])
            currentTarget.value = '' // else the same file could not be picked again
          }}
        />
        <SearchToggles />
      </div>
      <div className="bar-right">
        <ModelMenu />
        {children}
      </div>
    </div>
  )
}
