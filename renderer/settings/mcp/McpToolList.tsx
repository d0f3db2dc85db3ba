import { useState } from 'react'
import type { McpToolInfo } from '../../../shared/mcp/mcp'
import type { McpServerConfig } from '../../../shared/settings/settings'
import { translate } from '../../../shared/texts/translate'
import { joinFacts } from '../../content/texts/join-facts'
import { Field } from '../../kit/forms/Field'
import { Switch } from '../../kit/forms/Switch'
import { TextInput } from '../../kit/forms/TextInput'
import { patchMcpServer } from './edit-servers'

const mostUnfiltered = 10

/** A ready server's tools, each with its switch. */
export function McpToolList({ cfg, tools }: { cfg: McpServerConfig; tools: McpToolInfo[] }) {
  const [filter, setFilter] = useState('')
  const hasFilter = tools.length > mostUnfiltered
  const wanted = hasFilter ? filter.trim().toLowerCase() : ''
  const shown = tools.filter(({ name, title, description }) =>
    [name, title, description].join(' ').toLowerCase().includes(wanted),
  )
  const switchTo = (name: string, on: boolean) =>
    patchMcpServer(cfg.id, { off: [...(cfg.off ?? []).filter(other => other !== name), ...(on ? [] : [name])] })
  return (
    <Field label={translate('工具')} aside={<small>{translate('关掉的工具不会交给模型')}</small>}>
      {hasFilter && (
        <TextInput
          type="search"
          className="mcp-filter"
          placeholder={translate('筛选')}
          value={filter}
          onChange={setFilter}
        />
      )}
      <ul className="mcp-list">
        {shown.map(({ name, title, description, readOnly, destructive }) => (
          <li key={name} className="mcp-row">
            <span className="item-text">
              <span className="item-name">
                <code className="ell">{name}</code>
                {readOnly && <span className="tag">{translate('只读')}</span>}
                {destructive && <span className="tag warn">{translate('可能删改')}</span>}
              </span>
              <span className="item-about">{joinFacts(title !== name && title, description)}</span>
            </span>
            <Switch
              size="sm"
              aria-labelledby={undefined}
              aria-label={name}
              checked={!cfg.off?.includes(name)}
              onChange={on => switchTo(name, on)}
            />
          </li>
        ))}
        {shown.length === 0 && <li className="mcp-row mcp-note">{translate('没有符合的工具')}</li>}
      </ul>
    </Field>
  )
}
