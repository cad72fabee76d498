import { execFileSync } from 'node:child_process'
import { generateKeyPairSync } from 'node:crypto'
import { copyFileSync, mkdirSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { createServer, type Server } from 'node:https'
import path from 'node:path'
import { listen } from '@pelmoria/stand-ins/listen'
import { root } from '../../../../scripts/first-run/run.mjs'
import { pack } from '../../../../scripts/package/pack.mjs'

/** The tests are skipped if one of these is missing. For `testWith`. */
export const FEED_NEEDS = ['openssl', 'tar']

/** Simulates the publisher: packages the test build, and serves the latest release over https. */
export class ReleaseFeed {
  /** Changes a file during its download. If the result is shorter than the file, the download stalls at its end. */
  tamper: (name: string, bytes: Buffer) => Buffer = (_, bytes) => bytes
  /** The feed's own certificate, for `NODE_EXTRA_CA_CERTS`. */
  readonly certificate: string
  url = ''
  private readonly key = generateKeyPairSync('ed25519').privateKey
  private server: Server | undefined

  constructor(private readonly folder: string) {
    this.certificate = path.join(folder, 'certificate.pem')
  }

  async open(): Promise<void> {
    const request =
      'req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 1 -subj /CN=feed -addext subjectAltName=IP:127.0.0.1 -keyout key.pem -out certificate.pem'
    execFileSync('openssl', request.split(' '), { cwd: this.folder, stdio: 'ignore' })
    const read = (name: string) => readFileSync(path.join(this.folder, name))
    this.server = createServer(
      { key: read('key.pem'), cert: read('certificate.pem') },
      (request, response) => {
        const name = /^\/(update\.json|pelmoria-[\d.]+tar\.gz)/.exec(request.url ?? '')?.[1]
        if (!name) return void response.writeHead(404).end()
        const whole = read(name)
        const bytes = this.tamper(name, whole)
        response.write(bytes)
        if (bytes.length >= whole.length) response.end()
      },
    )
    this.url = `${(await listen(this.server)).replace('http', 'https')}/`
  }

  async publish(version: string): Promise<void> {
    await pack(String(process.env.PELMORIA_BUILD), this.folder, { version, feed: this.url, key: this.key })
  }

  /**
   * Unpacks a release as a person does, and returns the path of its launcher. Its packages are links to those of the
   * repository.
   */
  install(version: string, into: string): string {
    mkdirSync(into, { recursive: true })
    execFileSync('tar', ['-xzf', path.join(this.folder, `pelmoria-${version}.tar.gz`)], { cwd: into })
    const own = path.join(into, 'pelmoria/versions', version)
    const { packages } = JSON.parse(readFileSync(path.join(own, 'package-lock.json'), 'utf8'))
    // Link only packages in the release's lock file, so that a forgotten package is noticed.
    const locked = Object.keys(packages).map((place) => place.split('/')[1])
    mkdirSync(path.join(own, 'node_modules'))
    for (const name of readdirSync(path.join(root, 'node_modules'))) {
      const place = path.join('node_modules', name)
      if (name === '.package-lock.json') copyFileSync(path.join(root, place), path.join(own, place))
      else if (locked.includes(name)) symlinkSync(path.join(root, place), path.join(own, place))
    }
    return path.join(into, 'pelmoria/pelmoria.mjs')
  }

  close(): void {
    this.server?.close()
    this.server?.closeAllConnections()
  }
}
