/*
 * Shows which services the assistant can reach: the connectors of its Claude login, the linked
 * Google accounts and the remaining tool servers. Three answers are loaded side by side. The
 * servers in zun.connections are split by name into connectors and others, and mcp.list tells
 * which of them the person added. Signing in to one of those goes down to its row as a callback
 * and ends in a reload of all three answers.
 */
import { CLAUDE_AI, type EngineEvent, type GoogleAccountView, type MethodResult } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { Button, PlugIcon, ReloadIcon } from '../../kit'
import { isRemote } from '../mcp-servers/added-server'
import { Footnote, Group, NoRows, Row, Rows, Section } from '../parts'
import { atPc, type SectionProps, type SettingsSection } from '../settings-section'
import { Connectors } from './connectors'
import { ServerRow } from './server-row'
import { APP_TOOLS, CONNECTIONS_UI } from './texts'

type Connections = MethodResult<'zun.connections'>

/**
 * Both events refresh all three answers.
 */
const changesConnections = ({ type }: EngineEvent) => type === 'zun.connections' || type === 'google.changed'

/** What the assistant can use right now, as its agent reports it. */
const ZunConnectionsSection = ({ client }: SectionProps) => {
  const connections = useAnswer(client, 'zun.connections', {}, changesConnections)
  const added = useAnswer(client, 'mcp.list', {}, changesConnections)
  const google = useAnswer(client, 'google.status', {}, changesConnections)
  // Serves the refresh button and the end of a login. The requests run at the same time, as none
  // needs the result of another.
  const reload = () => Promise.all([connections.reload(), added.reload(), google.reload()])
  // A failed login throws before the reload and reaches the row that called it, which shows the
  // message. The reload is not awaited, so the row stops waiting as soon as the login itself is
  // done.
  const login = async (name: string) => {
    await client.call('mcp.login', { name })
    reload()
    return undefined
  }

  // While mcp.list reports a problem, no server counts as the person's own, so no row offers a
  // login.
  const addedServers = added.problem === undefined ? (added.answer?.servers ?? []) : []
  // Only remote servers in the user scope get a login button. A local one, or one from another
  // scope, is listed among the app tools unless its name marks it as a connector.
  const ownNames = addedServers.filter((one) => one.scope === 'user' && isRemote(one)).map(({ name }) => name)
  return (
    <Section
      id={zunConnectionsSection.id}
      title={CONNECTIONS_UI.title}
      lead={CONNECTIONS_UI.lead}
      action={
        <Button variant="ghost" size="sm" className="-mr-2.5" onClick={reload}>
          <ReloadIcon size={14} />
          {CONNECTIONS_UI.refresh}
        </Button>
      }
    >
      {connections.answer && <ClaudeLogin {...connections.answer} />}
      <GoogleAccounts accounts={google.answer?.accounts ?? []} />
      <OtherServers servers={connections.answer?.servers ?? []} ownNames={ownNames} onLogin={login} />
    </Section>
  )
}

/**
 * Connectors are recognised by the prefix of their name alone.
 */
const isConnector = ({ name }: { name: string }) => name.startsWith(CLAUDE_AI)

/**
 * Missing servers and an empty list mean different things. Without a list the assistant has not
 * reported yet, and only that is said. An empty list goes on to Connectors, which tells whether
 * checking has finished.
 */
const ClaudeLogin = ({ account, checkedAt, servers, settled }: Connections) => {
  if (!servers) return <NoRows>{CONNECTIONS_UI.notYet}</NoRows>
  return (
    <>
      <Footnote>
        {account ? CONNECTIONS_UI.account(account.label, account.emailMasked) : CONNECTIONS_UI.ownLogin}
        {checkedAt !== null && ` · ${CONNECTIONS_UI.checkedAt(checkedAt)}`}
      </Footnote>
      <Connectors servers={servers.filter(isConnector)} settled={settled} />
    </>
  )
}

const GoogleAccounts = ({ accounts }: { accounts: GoogleAccountView[] }) => (
  <Group title={CONNECTIONS_UI.google}>
    {accounts.length === 0 ? (
      <NoRows>{CONNECTIONS_UI.googleNone}</NoRows>
    ) : (
      <Rows>
        {accounts.map(({ id, label, email }) => (
          <Row key={id} name={label} note={`${email} · ${CONNECTIONS_UI.googleRow}`} />
        ))}
      </Rows>
    )}
  </Group>
)

/**
 * The servers are non-null here, because the section passes an empty list until there is one.
 */
type OtherServersProps = {
  servers: NonNullable<Connections['servers']>
  ownNames: string[]
  onLogin: (name: string) => Promise<undefined>
}

/**
 * Draws up to two groups and leaves out an empty one. Only the person's own servers receive
 * onLogin; the rows of the others have no login button.
 */
const OtherServers = ({ servers, ownNames, onLogin }: OtherServersProps) => {
  const mine = servers.filter(({ name }) => ownNames.includes(name))
  // Comparing the objects themselves works because both lists are filtered from the same array.
  // With servers "a" and "b" and "a" in ownNames, "a" is in the first group and "b" in the second.
  const others = servers.filter((server) => !isConnector(server) && !mine.includes(server))
  return (
    <>
      {mine.length > 0 && (
        <Group title={CONNECTIONS_UI.own}>
          <Rows>
            {mine.map((server) => (
              <ServerRow
                key={server.name}
                server={server}
                label={server.name}
                onLogin={() => onLogin(server.name)}
              />
            ))}
          </Rows>
        </Group>
      )}
      {others.length > 0 && (
        <Group title={CONNECTIONS_UI.appTools}>
          <Rows>
            {others.map((server) => (
              <ServerRow
                key={server.name}
                server={server}
                label={APP_TOOLS.get(server.name) ?? server.name}
              />
            ))}
          </Rows>
        </Group>
      )}
    </>
  )
}

/**
 * isShown lets the settings leave this section out, as atPc decides.
 */
export const zunConnectionsSection: SettingsSection = {
  id: 'zun-connections',
  link: { label: CONNECTIONS_UI.title, icon: PlugIcon },
  isShown: atPc,
  body: ZunConnectionsSection,
}
