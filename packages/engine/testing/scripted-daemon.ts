/*
 * Plays the network daemon on a real socket, with a key file in the place where a client looks for
 * it. Each received line is parsed, recorded in `calls` and answered from the test's table.
 * `hello` has a built-in answer that proves knowledge of the key, and any other operation without
 * an entry gets silence.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, writeFileSync } from 'node:fs'
import { createServer, type Socket } from 'node:net'
import path from 'node:path'
import { onTestFinished } from 'vitest'
import { daemonProof } from '../src/network/daemon-key'
import { socketPath } from '../src/network/daemon-socket'
import { readLines } from '../src/process'
import { tempFolder } from './temp-db'

type Call = { id: number; op: string; nonce?: string }

/** A team-network daemon that answers each operation as the test says, and never where the test says nothing. */
export const scriptedDaemon = async (answers: Record<string, object>) => {
  const folder = tempFolder()
  const places = { bin: path.join(folder, 'pelmoria-network'), home: path.join(folder, 'network') }
  const key = randomBytes(32)
  // The folder must exist before the key file can be written to it.
  mkdirSync(places.home)
  writeFileSync(places.bin, '')
  // 32 random bytes become 64 hexadecimal digits and a line break.
  writeFileSync(path.join(places.home, 'ipc.key'), `${key.toString('hex')}\n`, { mode: 0o600 })

  const calls: Call[] = []
  const connections = new Set<Socket>()
  const server = createServer((connection) => {
    connections.add(connection)
    connection.on('close', () => connections.delete(connection))
    readLines(connection, (line) => {
      const call: Call = JSON.parse(line)
      calls.push(call)
      const greeted = call.op === 'hello' && {
        ok: true,
        result: { proof: daemonProof(key, call.nonce ?? '') },
      }
      // The test's table comes first, so an entry for `hello` replaces the valid proof, for
      // instance with a refusal.
      const answer = answers[call.op] ?? greeted
      // Each reply follows a line that is not JSON and a record with id 0, so a client passes only
      // if it skips both and matches replies by id.
      if (answer) connection.write(`no record\n{"id":0}\n${JSON.stringify({ id: call.id, ...answer })}\n`)
    })
  })
  // Drops the clients but keeps listening, so a test can watch a client connect again.
  const hangUp = () => {
    for (const connection of connections) connection.destroy()
  }
  await new Promise<void>((resolve) => server.listen(socketPath(places.home), resolve))
  onTestFinished(() => {
    // `close` only stops new connections and waits for open ones, so these are destroyed first.
    hangUp()
    server.close()
  })
  return { places, calls, connections, hangUp }
}
