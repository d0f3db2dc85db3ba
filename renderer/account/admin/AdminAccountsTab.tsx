/*
 * Lists accounts page by page, filtered by a search that goes to the service instead of running
 * over the rows at hand. The loaded value carries the query it was fetched for, and paging and
 * late answers are judged by that query, not by the text in the field. A balance changed in an
 * opened account travels up through `onBalance` and is patched into its row, so the list need not
 * load again.
 */
import { useState } from 'react'
import { formatMoney } from '../../../shared/account/account'
import { type AdminUser, adminPageSize, type UserList } from '../../../shared/account/admin'
import { formatInteger } from '../../../shared/basics/format'
import { translate } from '../../../shared/texts/translate'
import { ActionButton } from '../../content/ActionButton'
import { formatDate, relativeTime } from '../../content/texts/time-labels'
import { useLoaded } from '../../content/use-loaded'
import { classNames } from '../../kit/class-names'
import { SearchIcon } from '../../kit/icons'
import { Collapse } from '../../kit/motion/Collapse'
import { useLinger } from '../../kit/motion/use-linger'
import { ipcClient } from '../../state'
import { EmptyRow, ErrorLine, NotLoaded } from '../parts/Notes'
import { useSettled } from '../parts/use-settled'
import { AdminUserDetail } from './AdminUserDetail'
import './AdminAccountsTab.css'

/** Everyone who has signed up. One of them at a time can be looked into. */
export function AdminAccountsTab() {
  const [search, setSearch] = useState('')
  // Holding a single id means that opening one row closes the other.
  const [openId, setOpenId] = useState<number | null>(null)
  // Trimming comes before the wait, so a space typed at the end starts no new search.
  const query = useSettled(search.trim(), 300)
  const loaded = useLoaded(async () => ({ ...(await ipcClient.accountUsers(query, 0)), query }), query)

  const list = loaded.value
  if (!list) return <NotLoaded {...loaded} />

  const { users, total } = list
  const showMore = async () => {
    // The offset is the number of rows held, and the query is the one they came from, even if the
    // field has moved on.
    const next = await ipcClient.accountUsers(list.query, users.length)
    // Another search may have finished while this page was under way. Its rows belong to the old
    // query, so they are dropped.
    loaded.change(now => (now.query === list.query ? { ...now, ...joined(now, next) } : now))
  }
  const setBalance = (id: number, balance: number) =>
    loaded.change(now => ({ ...now, users: now.users.map(user => (user.id === id ? { ...user, balance } : user)) }))

  return (
    <div className="s-card accounts">
      <label className="accounts-search">
        <SearchIcon />
        <input
          value={search}
          aria-label={translate('按邮箱找')}
          placeholder={translate('按邮箱找')}
          spellCheck={false}
          onChange={event => setSearch(event.target.value)}
        />
        <small role="status">{translate('{0} 个账号', formatInteger(total))}</small>
      </label>
      <ErrorLine error={loaded.error} />
      {users.length === 0 ? (
        <EmptyRow>{translate(list.query ? '没有找到' : '还没有人注册')}</EmptyRow>
      ) : (
        <div className="accounts-row head">
          {['邮箱', '注册时间', '最近登录', '余额'].map(head => (
            <span key={head}>{translate(head)}</span>
          ))}
        </div>
      )}
      {users.map(user => (
        <AccountRow
          key={user.id}
          user={user}
          open={user.id === openId}
          onToggle={() => setOpenId(user.id === openId ? null : user.id)}
          onBalance={balance => setBalance(user.id, balance)}
        />
      ))}
      {users.length < total && (
        <ActionButton className="more-rows" variant="ghost" action={showMore}>
          {translate('再看 {0} 个', Math.min(adminPageSize, total - users.length))}
        </ActionButton>
      )}
    </div>
  )
}

/** Whoever signs up meanwhile pushes the others down: the next page then begins with some that are shown already. */
function joined({ users }: UserList, next: UserList): UserList {
  // With 9 and 8 shown, a new account 10 makes offset 2 return 8 and 7. The 8 is filtered out,
  // leaving 9, 8, 7 with no duplicate React key. Account 10 is counted in `total` but isn't among
  // these rows.
  const shown = new Set(users.map(({ id }) => id))
  return { total: next.total, users: [...users, ...next.users.filter(({ id }) => !shown.has(id))] }
}

interface AccountRowProps {
  user: AdminUser
  open: boolean
  onToggle(): void
  /**
   * Takes the new balance itself, not a difference.
   */
  onBalance(balance: number): void
}

function AccountRow({ user, open, onToggle, onBalance }: AccountRowProps) {
  // `drawn` outlasts `open` for 420 ms, so the detail doesn't vanish while the row is still
  // folding up. Rows that stay closed don't mount it.
  const drawn = useLinger(open, 420)
  return (
    <>
      <button
        type="button"
        aria-expanded={open}
        className={classNames('accounts-row', user.disabled && 'dim')}
        onClick={onToggle}
      >
        <span>
          <span className="ell">{user.email}</span>
          {user.admin && <span className="tag">{translate('管理员')}</span>}
          {user.disabled && <span className="tag">{translate('已停用@@account')}</span>}
        </span>
        <span>{formatDate(user.createdAt)}</span>
        <span>{user.lastLoginAt ? relativeTime(user.lastLoginAt) : '—'}</span>
        <span>{formatMoney(user.balance)}</span>
      </button>
      <Collapse open={open}>{drawn && <AdminUserDetail userId={user.id} onBalance={onBalance} />}</Collapse>
    </>
  )
}
