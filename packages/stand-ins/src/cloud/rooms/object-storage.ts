/*
 * Serves uploads and downloads of room files over HTTP or HTTPS, with the contents held in memory.
 * A request is matched by its signature to a grant, which fixes the file and the method; an upload
 * must also match the file's recorded type and size. Grants and objects come from the shared room
 * data, so whoever issues grants there controls access here. In secure mode a temporary
 * certificate file lives as long as the server.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import { createServer as createSecureServer } from 'node:https'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { loopbackCertificate } from '../../certificate'
import { listen } from '../../listen'
import type { RoomData } from './room-data'

/** Pages have a different origin in every installation, so all origins are allowed. */
const CORS = {
  'access-control-allow-origin': '*',
  'access-control-allow-methods': 'GET, PUT',
  'access-control-allow-headers': '*',
  'access-control-allow-private-network': 'true',
}

/** The storage for room files. It accepts only signed URLs. Pages can use it only if it is `secure`. */
export const startStorage = async ({ objects, grants }: RoomData, secure: boolean) => {
  const answer = async (request: IncomingMessage, response: ServerResponse) => {
    const end = (status: number, headers = {}) => response.writeHead(status, { ...CORS, ...headers })
    // A browser's preflight has to succeed before the real request is sent, so it is answered
    // without a grant.
    if (request.method === 'OPTIONS') return end(204).end()
    // The body stays a list of chunks. An upload stores this list as it is, and a download writes
    // it back piece by piece.
    const body: Buffer[] = await request.toArray()
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://127.0.0.1')
    const grant = grants.get(searchParams.get('signature'))
    if (!grant || `/${grant.file.key}` !== pathname || grant.method !== request.method) return end(403).end()

    const { key, name, size, type } = grant.file
    const stored = objects.get(key)
    if (grant.method === 'GET') {
      if (!stored) return end(404).end()
      // Percent-encoding lets names with non-ASCII characters, such as Korean ones, pass through a
      // header.
      const disposition = `attachment; filename*=UTF-8''${encodeURIComponent(name)}`
      end(200, { 'content-type': type, 'content-length': size, 'content-disposition': disposition })
      for (const piece of stored) response.write(piece)
      return response.end()
    }
    const { 'content-type': sentType, 'content-length': length, 'if-none-match': onlyNew } = request.headers
    // Headers are strings, so a size of 5 must arrive as "5". The required "*" means create only,
    // which is why an existing object gives 412 below.
    if (sentType !== type || onlyNew !== '*' || length !== String(size)) return end(400).end()
    if (stored) return end(412).end()
    objects.set(key, body)
    return end(200).end()
  }
  const serve = (request: IncomingMessage, response: ServerResponse) =>
    void answer(request, response).catch(() => response.destroy()) // the client has disconnected

  const trust = secure ? trustedCertificate() : undefined
  const server = trust ? createSecureServer(trust.certificate, serve) : createServer(serve)
  server.on('close', () => trust?.remove())
  const origin = (await listen(server)).replace(/^http/, secure ? 'https' : 'http')
  return { server, origin, env: trust?.env ?? {} }
}

/** A temporary certificate, and the environment variables that make an application and its browser trust it. */
const trustedCertificate = () => {
  // The key hash goes to the environment only; the rest is passed to the HTTPS server as its
  // options.
  const { keyHash, ...certificate } = loopbackCertificate()
  const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-storage-'))
  const file = path.join(folder, 'certificate.pem')
  writeFileSync(file, certificate.cert)
  // Runs at server close or at process exit, whichever is first, and unregisters itself. Removal
  // is synchronous because exit handlers cannot wait for asynchronous work.
  const remove = () => {
    process.off('exit', remove)
    rmSync(folder, { recursive: true, force: true })
  }
  process.on('exit', remove)
  const env: Record<string, string> = { PELMORIA_TRUSTED_KEY: keyHash, NODE_EXTRA_CA_CERTS: file }
  return { certificate, env, remove }
}
