/*
 * Shows the Claude logins, the switch for automatic changeover, and the button that adds a login.
 * The list comes from accounts.list and passes through useSetting, whose value is what the section
 * draws. Adding, removing and the timer all lead back to the same reload, so the rows are taken
 * from the engine's answer and not edited here. Adding runs through useAction, which supplies the
 * busy state and the note beside the button.
 */
import { ACCOUNT_COPY } from '../../chat'
import { changesAccounts } from '../../client/changes-accounts'
import { useAnswer } from '../../client/use-answer'
import { AccountIcon, Button, LoadingState, Notice, PlusIcon, Switch, useInterval } from '../../kit'
import { Footnote, Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { useAction } from '../use-action'
import { useSetting } from '../use-setting'
import { AccountList } from './account-list'
import { ACCOUNTS_COPY } from './texts'

/** Usage changes without an event, so the list is polled. */
const ACCOUNTS_REFRESH_MS = 15_000

/** The Claude logins. With `auto`, conversations switch to another when one reaches its limit. */
const AccountsSection = ({ client }: SectionProps) => {
  // Events that match changesAccounts refresh the answer. The interval below covers what has no
  // event.
  const { answer, problem, reload } = useAnswer(client, 'accounts.list', {}, changesAccounts)
  useInterval(reload, ACCOUNTS_REFRESH_MS)
  const { shown, change } = useSetting(answer, reload)
  const { busy, note, run } = useAction(reload)

  // change gets the new value together with the call that stores it.
  const setAuto = (auto: boolean) => change({ auto }, () => client.call('accounts.setAuto', { auto }))
  // The answer of accounts.add is discarded with void, so run receives undefined. The new row
  // arrives with the reload.
  const add = () =>
    run('add', async () => void (await client.call('accounts.add', {})), ACCOUNTS_COPY.addFailed)
  // If this fails, the row is still in the list, so no message is needed.
  const remove = (id: string) => client.call('accounts.remove', { id }).then(reload, reload)

  // The list is tested before the problem, so an error is displayed only while there is no list to
  // show. Until the setting is known, the switch stands at on.
  return (
    <Section
      id={accountsSection.id}
      title={ACCOUNT_COPY.title}
      lead={ACCOUNTS_COPY.header}
      action={
        <Switch checked={shown?.auto ?? true} onChange={({ target }) => setAuto(target.checked)}>
          {ACCOUNTS_COPY.auto}
        </Switch>
      }
    >
      {shown ? (
        <AccountList accounts={shown.accounts} onRemove={remove} />
      ) : problem ? (
        <Notice tone="failed">{problem}</Notice>
      ) : (
        <LoadingState className="py-3" />
      )}
      <div className="flex flex-wrap items-center gap-3">
        <Button size="lg" disabled={busy !== undefined} onClick={add}>
          <PlusIcon size={16} />
          {ACCOUNTS_COPY.add}
        </Button>
        {busy && <Notice tone="waiting">{ACCOUNTS_COPY.adding}</Notice>}
        {note && <Notice {...note} />}
      </div>
      <Footnote>{ACCOUNTS_COPY.warning}</Footnote>
    </Section>
  )
}

/**
 * The component reads its id from this object, but only while rendering, when the constant is
 * already set.
 */
export const accountsSection: SettingsSection = {
  id: 'accounts',
  link: { label: ACCOUNT_COPY.title, icon: AccountIcon },
  body: AccountsSection,
}
