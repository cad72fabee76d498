import { type EngineClient, type GoogleAccountView, MAIL_BOXES, type MailboxItem } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { classes, fieldClass, IconButton, LoadingState, ReloadIcon, SearchIcon, Segments } from '../kit'
import type { TabBodyProps } from '../rail'
import { MailList } from './mail-list'
import { MAIL_UI } from './texts'
import { ThreadView } from './thread-view'
import { type MailFilter, useMailList } from './use-mail-list'
import { useMailboxAccounts } from './use-mailbox-accounts'

const BOXES = MAIL_BOXES.map((box) => [box, MAIL_UI.boxes[box]] as const)

export const MailBody = ({ client }: TabBodyProps) => {
  const accounts = useMailboxAccounts(client)
  return Array.isArray(accounts) ? (
    <MailTab client={client} accounts={accounts} />
  ) : (
    <LoadingState>{MAIL_UI.loading}</LoadingState>
  )
}

const MailTab = ({ client, accounts }: { client: EngineClient; accounts: GoogleAccountView[] }) => {
  const [chosen, setChosen] = useState<MailFilter>({ box: 'inbox', query: '' })
  const [typed, setTyped] = useState('')
  const [opened, setOpened] = useState<MailboxItem>()
  const accountOf = (accountId?: string) => accounts.find(({ id }) => id === accountId)
  const filter = { ...chosen, accountId: accountOf(chosen.accountId)?.id }
  const list = useMailList(client, filter, accounts.map(({ id }) => id).join())
  const thread = accountOf(opened?.accountId) && opened

  const search = (event: FormEvent) => {
    event.preventDefault()
    setChosen({ ...chosen, query: typed.trim() })
  }
  return (
    <div className="relative flex min-h-0 flex-1 flex-col">
      {/* The list stays mounted under an open thread, so it keeps its scroll position. */}
      <div className={classes('flex min-h-0 flex-1 flex-col', thread && 'invisible')}>
        <div className="flex flex-col gap-2 px-4 pb-2">
          <div className="flex flex-wrap items-center gap-2">
            <div className="flex min-w-0 flex-1 basis-44 items-center gap-1">
              <select
                aria-label={MAIL_UI.account}
                value={filter.accountId ?? (accounts.length > 1 ? '' : accounts[0]?.id)}
                onChange={({ target }) => setChosen({ ...chosen, accountId: target.value })}
                className={fieldClass('min-w-0 flex-1 truncate')}
              >
                {accounts.length > 1 && <option value="">{MAIL_UI.all}</option>}
                {accounts.map(({ id, label, email }) => (
                  <option key={id} value={id}>
                    {label} · {email}
                  </option>
                ))}
              </select>
              <IconButton label={MAIL_UI.reload} onClick={list.load}>
                <ReloadIcon size={15} />
              </IconButton>
            </div>
            <Segments
              label={MAIL_UI.boxGroup}
              options={BOXES}
              chosen={filter.box}
              onChoose={(box) => setChosen({ ...chosen, box })}
            />
          </div>
          <form onSubmit={search} className="flex items-center gap-1">
            <input
              aria-label={MAIL_UI.search}
              placeholder={MAIL_UI.search}
              value={typed}
              onChange={({ target }) => {
                setTyped(target.value)
                if (!target.value) setChosen({ ...chosen, query: '' }) // otherwise an empty field would still filter
              }}
              className={fieldClass('min-w-0 flex-1')}
            />
            <IconButton type="submit" label={MAIL_UI.searchGo}>
              <SearchIcon size={15} />
            </IconButton>
          </form>
        </div>
        <MailList
          list={list}
          filter={filter}
          showAccount={!filter.accountId && accounts.length > 1}
          onOpen={setOpened}
        />
      </div>
      {thread && (
        <ThreadView
          client={client}
          item={thread}
          onBack={() => setOpened(undefined)}
          onDraftGone={(draftId) => list.removeDraft(thread.accountId, draftId)}
        />
      )}
    </div>
  )
}
