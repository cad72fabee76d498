/*
 * Lists the connectors of a Claude account in two parts: the working ones openly, the rest behind
 * a disclosure that shows their number. The servers arrive already filtered by the connector
 * prefix, and the labels depend on that. The settled flag only chooses between the messages, so
 * rows can appear while checking still goes on.
 */
import { CLAUDE_AI } from '@pelmoria/contract'
import { Disclosure } from '../../kit'
import { Group, NoRows, Rows } from '../parts'
import { abilities, type ServerStatus } from './abilities'
import { ServerRow } from './server-row'
import { CONNECTIONS_UI } from './texts'

/**
 * A pending connector counts as working, so that it is not hidden while it is still connecting.
 */
const isWorking = ({ status }: ServerStatus) => status === 'connected' || status === 'pending'
/**
 * Cuts off the prefix by its length, without testing for it. The caller must pass connectors only.
 */
const labelOf = ({ name }: ServerStatus) => name.slice(CLAUDE_AI.length)
/**
 * Both parts are needed: "Gmail" matches in any case, but gets the note on the sending address
 * only if one of its tools sends.
 */
const sendsMail = (server: ServerStatus) => /mail/i.test(labelOf(server)) && abilities(server).sends

/** The connectors of the assistant's Claude account. Those that do not work are collapsed. */
export const Connectors = ({ servers, settled }: { servers: ServerStatus[]; settled: boolean }) => {
  const up = servers.filter(isWorking)
  // The exact complement of the first list, so each connector is shown once.
  const idle = servers.filter((server) => !isWorking(server))
  return (
    <Group title={CONNECTIONS_UI.connectors}>
      {!settled && <NoRows>{CONNECTIONS_UI.settling}</NoRows>}
      {settled && servers.length === 0 && <NoRows>{CONNECTIONS_UI.noConnectors}</NoRows>}
      {up.length > 0 && (
        <Rows>
          {up.map((server) => (
            <ServerRow
              key={server.name}
              server={server}
              label={labelOf(server)}
              note={sendsMail(server) ? CONNECTIONS_UI.connectorAddress : undefined}
            />
          ))}
        </Rows>
      )}
      {idle.length > 0 && (
        <Disclosure label={CONNECTIONS_UI.idle(idle.length)}>
          <Rows className="mt-1">
            {idle.map((server) => (
              <ServerRow key={server.name} server={server} label={labelOf(server)} />
            ))}
          </Rows>
        </Disclosure>
      )}
    </Group>
  )
}
