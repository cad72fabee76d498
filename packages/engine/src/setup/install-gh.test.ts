import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { serve } from '../../testing/serve'
import { tempFolder } from '../../testing/temp-db'
import { runProcess } from '../process'
import { ghInstallCommand } from './install-gh'

/** Serves a release of the GitHub program for Linux, with the checksums that `sumOf` returns. */
const serveRelease = async (sumOf: (archive: Buffer) => string) => {
  const served = new Map<string, Buffer | string>()
  const folder = tempFolder()
  const sums: string[] = []
  for (const name of ['linux_amd64', 'linux_arm64']) {
    const bin = path.join(folder, `gh_2.104.0_${name}`, 'bin')
    mkdirSync(bin, { recursive: true })
    writeFileSync(path.join(bin, 'gh'), '#!/bin/sh\necho gh version 2.104.0\n')
    const archive = execFileSync('tar', ['-cz', '-C', folder, `gh_2.104.0_${name}`])
    served.set(`gh_2.104.0_${name}.tar.gz`, archive)
    sums.push(`${sumOf(archive)}  gh_2.104.0_${name}.tar.gz`)
  }
  served.set('gh_2.104.0_checksums.txt', `${sums.join('\n')}\n`)
  const site = await serve((request, response) => {
    const content = served.get(request.url?.replace('/v2.104.0/', '') ?? '')
    response.writeHead(content ? 200 : 404).end(content)
  })
  return { served, site }
}

test.skipIf(process.platform !== 'linux')(
  'the GitHub program is installed only from an archive that matches its checksum',
  async () => {
    const home = tempFolder()
    vi.stubEnv('HOME', home)
    onTestFinished(() => void vi.unstubAllEnvs())
    const install = (site: string) => {
      const { program, args } = ghInstallCommand('linux', site)
      return runProcess(program, args)
    }
    const program = path.join(home, '.local', 'bin', 'gh')

    const tampered = await serveRelease(() => '0'.repeat(64))
    expect(await install(tampered.site)).toMatchObject({
      code: 1,
      stderr: expect.stringContaining('did NOT match'),
    })
    const sha256 = (archive: Buffer) => createHash('sha256').update(archive).digest('hex')
    const good = await serveRelease(sha256)
    const sums = good.served.get('gh_2.104.0_checksums.txt') ?? ''
    good.served.set('gh_2.104.0_checksums.txt', 'another  file\n')
    expect((await install(good.site)).stderr).toContain('error: no checksum for gh_2.104.0_linux_')
    good.served.delete('gh_2.104.0_checksums.txt')
    expect(await install(good.site)).toMatchObject({ code: 22, stderr: expect.stringContaining('404') })
    expect(existsSync(program)).toBe(false)

    good.served.set('gh_2.104.0_checksums.txt', sums)
    expect((await install(good.site)).code).toBe(0)
    expect(readFileSync(program, 'utf8')).toContain('gh version 2.104.0')
  },
)
