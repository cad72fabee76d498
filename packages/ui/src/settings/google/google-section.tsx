/*
 * Manages the Google accounts that are linked to this PC and the OAuth client they sign in with.
 * The answer of google.status decides the layout: without a client only the box for pasting one is
 * shown, with a client the accounts and the form for adding. Changes go through one helper that
 * reloads the status on success and stores the message on failure. The mail status is loaded
 * separately and matched to the accounts by id, which gives a row its autopilot controls.
 */
import { GOOGLE_LABEL_MAX, type GoogleAccountView } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { useAnswer } from '../../client/use-answer'
import { Button, fieldClass, MailIcon, Notice } from '../../kit'
import { MailAutopilotControls } from '../mail/mail-autopilot-controls'
import { useMailStatus } from '../mail/use-mail-status'
import { Footnote, NoRows, Row, Rows, Section } from '../parts'
import { atPc, type SectionProps, type SettingsSection } from '../settings-section'
import { SETTINGS_COPY } from '../texts'
import { ClientBox } from './client-box'
import { GOOGLE_UI } from './texts'

const LINK = 'text-xs text-muted-foreground underline underline-offset-2 hover:text-foreground'

/** The linked Google accounts, and the OAuth client through which they sign in. */
const GoogleSection = ({ client }: SectionProps) => {
  const { answer: status, reload } = useAnswer(
    client,
    'google.status',
    {},
    ({ type }) => type === 'google.changed',
  )
  // Shared by all rows: the controls in a row hand a new status back through setMail, and the
  // other rows then see it too.
  const [mail, setMail] = useMailStatus(client)
  const [label, setLabel] = useState('')
  const [adding, setAdding] = useState(false)
  // Opens the client box although a client is configured. Without one the box is shown anyway.
  const [editingClient, setEditingClient] = useState(false)
  const [error, setError] = useState<string>()

  // The returned promise also resolves when the change fails, because the second handler turns the
  // error into state. Callers can therefore wait for it without a catch. By default the message is
  // shown as it is; why can wrap it in a sentence.
  const reloadAfter = (change: Promise<unknown>, why = (message: string) => message) =>
    change.then(reload, ({ message }: Error) => setError(why(message)))
  const saveClient = (json: string) => {
    setError(undefined)
    // The box closes only after a successful save. On failure it stays open with the pasted text,
    // and the status is not reloaded.
    reloadAfter(client.call('google.setClient', { json }).then(() => setEditingClient(false)))
  }
  const add = async (event: FormEvent) => {
    // Keeps the browser from submitting the form itself, which would reload the page.
    event.preventDefault()
    setError(undefined)
    setAdding(true)
    // The field stays editable while the login runs in the browser, so it is emptied only if it
    // still holds the submitted label. If "work" was sent and "home" has been typed since, "home"
    // stays.
    const added = client
      .call('google.add', { label })
      .then(() => setLabel((now) => (now === label ? '' : now)))
    // Waits for the reload too, so the progress notice remains until the new account can be
    // listed. Since a failed call is handled inside, the next line still runs and releases the
    // button.
    await reloadAfter(added, GOOGLE_UI.failed)
    setAdding(false)
  }

  const autopilotOf = ({ id }: GoogleAccountView) => {
    // "old": the PC's application is older than this page and has no autopilot.
    const entry = mail !== 'old' && mail?.accounts.find(({ accountId }) => accountId === id)
    // React draws nothing for false or undefined, so a row has no controls while the mail status
    // is loading, on an old application, or if the account has no entry.
    return entry && <MailAutopilotControls client={client} account={entry} onStatus={setMail} />
  }
  // A plain function and not a component: it is passed straight to map and must not use hooks.
  const row = (account: GoogleAccountView) => (
    <Row
      key={account.id}
      name={account.label}
      note={<p className="truncate">{account.email}</p>}
      actions={
        <Button
          size="lg"
          aria-label={GOOGLE_UI.remove(account.label)}
          onClick={() => reloadAfter(client.call('google.remove', { id: account.id }))}
        >
          {GOOGLE_UI.removeButton}
        </Button>
      }
    >
      {autopilotOf(account)}
    </Row>
  )

  // Prepared once and placed in one of two spots: below the form if a client is configured,
  // otherwise at the end of the section. The two conditions exclude each other, so the message
  // never appears twice.
  const problem = error && <Notice tone="failed">{error}</Notice>

  // The box warns about the change only if accounts are already linked. The way back to the
  // built-in client is offered only if another one is in use and a built-in one is available.
  return (
    <Section id={googleSection.id} title={GOOGLE_UI.title} lead={GOOGLE_UI.lead}>
      <Footnote>{SETTINGS_COPY.unaskedToo}</Footnote>
      {status && (!status.configured || editingClient) && (
        <ClientBox warn={status.accounts.length > 0} onSave={saveClient} />
      )}
      {status?.configured && (
        <>
          {status.accounts.length === 0 ? (
            <NoRows>{GOOGLE_UI.empty}</NoRows>
          ) : (
            <Rows aria-label={GOOGLE_UI.accounts}>{status.accounts.map(row)}</Rows>
          )}
          <form onSubmit={add} className="flex items-center gap-3">
            <input
              aria-label={GOOGLE_UI.labelField}
              placeholder={GOOGLE_UI.labelPlaceholder}
              maxLength={GOOGLE_LABEL_MAX}
              value={label}
              onChange={({ target }) => setLabel(target.value)}
              className={fieldClass('h-9 min-w-0 flex-1')}
            />
            <Button type="submit" size="lg" disabled={!label.trim()} loading={adding && GOOGLE_UI.add}>
              {GOOGLE_UI.add}
            </Button>
          </form>
          {problem}
          {adding && <Notice tone="waiting">{GOOGLE_UI.adding}</Notice>}
          <div className="flex flex-wrap gap-x-4 gap-y-2 empty:hidden">
            {!editingClient && (
              <button type="button" className={LINK} onClick={() => setEditingClient(true)}>
                {status.builtIn ? GOOGLE_UI.ownClient : GOOGLE_UI.changeClient}
              </button>
            )}
            {!status.builtIn && status.builtInAvailable && (
              <button
                type="button"
                className={LINK}
                onClick={() => reloadAfter(client.call('google.clearClient', {}))}
              >
                {GOOGLE_UI.backToBuiltIn}
              </button>
            )}
          </div>
          {status.builtIn && !adding && <Footnote>{GOOGLE_UI.builtInNote}</Footnote>}
        </>
      )}
      {!status?.configured && problem}
    </Section>
  )
}

/**
 * Like the connections, this section carries the atPc condition.
 */
export const googleSection: SettingsSection = {
  id: 'google',
  link: { label: GOOGLE_UI.title, icon: MailIcon },
  isShown: atPc,
  body: GoogleSection,
}
