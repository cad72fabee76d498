/*
 * Joins a device's link to a data link that the host opens for it. A device that passes the
 * credential check gets a connection id and a ticket, which the host receives over its control
 * link. The host then opens a data link and presents the ticket, and from then on messages flow
 * directly both ways. The host's `connections` map ties the two halves together.
 */
import { randomUUID } from 'node:crypto'
import { fieldsOf } from '../http'
import { newToken } from '../tokens'
import type { Connection, Host } from './host'
import { CLOSE, type Peer } from './wire'

const ATTACH_DEADLINE_MS = 10_000

/**
 * Checks a device's credential and announces the connection to the host. The device's messages wait until the host has
 * joined.
 */
export const serveDevice = (device: Peer, host: Host): void => {
  const refuse = (code: number) => {
    device.send({ type: 'relay-hello', ok: false, code })
    device.close(code)
  }

  device.onText = (text) => {
    const waiting: (string | Buffer)[] = []
    // Replaces the handlers before any check, so that messages sent right after the credential are
    // kept in order until the host joins.
    device.onText = device.onBinary = (message: string | Buffer) => void waiting.push(message)

    const { type, v, token } = fieldsOf(text)
    const admission = type === 'relay-auth' && v === 1 && host.credentials.admit(String(token))
    if (!admission) return refuse(CLOSE.badCredential)
    if (!host.control) return refuse(CLOSE.hostOffline)

    const connId = randomUUID()
    // A host that does not join within 10 seconds costs the device its connection. The timer does
    // not keep the process running.
    const deadline = setTimeout(() => device.close(CLOSE.hostOffline), ATTACH_DEADLINE_MS).unref()
    const connection: Connection = {
      ...admission,
      ticket: newToken(),
      device,
      attach(data) {
        // Makes the ticket work once: a second data link finds no `attach` and is closed.
        delete connection.attach
        clearTimeout(deadline)
        // Replaces the handlers that collect messages. The waiting ones are sent in the same
        // synchronous run, so no newer message can overtake them.
        forward(device, data)
        forward(data, device)
        for (const message of waiting.splice(0)) {
          if (typeof message === 'string') data.send(message)
          else data.sendBinary(message)
        }
      },
    }
    // Must come before the announcement below, because the host's data link is looked up by this
    // id.
    host.connections.set(connId, connection)
    device.onClose(() => {
      clearTimeout(deadline)
      host.connections.delete(connId)
    })
    device.send({ type: 'relay-hello', ok: true, ...admission.hello })
    host.control.send({
      type: 'conn-open',
      connId,
      connTicket: connection.ticket,
      kind: admission.hello.credentialKind,
      relayDeviceId: admission.deviceId,
      attachDeadlineMs: ATTACH_DEADLINE_MS,
    })
  }
}

const forward = (from: Peer, to: Peer) => {
  from.onText = to.send
  from.onBinary = to.sendBinary
  from.onClose(() => to.close(CLOSE.normal))
}

/** Connects a host's data link to the announced device, after checking its ticket. */
export const serveDataLink = (data: Peer, hosts: Map<string, Host>, connId: string): void => {
  const host = [...hosts.values()].find(({ connections }) => connections.has(connId))
  // When the data link closes, also close the device's connection, even if the two were never joined.
  data.onClose(() => host?.connections.get(connId)?.device.close(CLOSE.normal))
  data.onText = (text) => {
    const { type, v, connTicket, generation } = fieldsOf(text)
    // Looked up again when the ticket arrives, since the device may have left after the data link
    // opened.
    const connection = host?.connections.get(connId)
    // The generation may be older than the host's current one but not newer: at generation 4, a
    // link with 3 is accepted and one with 5 is closed.
    const isValidAuth = type === 'host-data-auth' && v === 1 && typeof generation === 'number'
    if (
      isValidAuth &&
      host &&
      generation <= host.generation &&
      connection?.attach &&
      connection.ticket === connTicket
    ) {
      connection.attach(data)
    } else {
      data.close(CLOSE.protocol, 'protocol')
    }
  }
}
