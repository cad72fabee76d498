import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { Outcome } from '@pelmoria/contract'
import { GRAPHIFY_INSTALL_ARGS, graphifyAt, uvToolInstall, whyFailed } from './install'
import { HARNESS_COPY } from './texts'
import type { UpkeepDeps } from './upkeep-deps'

const GRAPHIFY_PROBE = 'pelmoria-health-probe'
const EMPTY_GRAPH = '{"directed":false,"multigraph":false,"graph":{},"nodes":[],"links":[]}'
/** Exit codes that mean the graph was read, whether or not the term was found. */
const READ_CODES = [0, 3, 4]

interface GraphifyDeps extends UpkeepDeps {
  /** Whether a project's graph is being built. The program must not be replaced meanwhile. */
  building(): boolean
  ensureUv(force: boolean): Promise<boolean>
}

/** The program that builds the projects' knowledge graphs. */
export class Graphify {
  /** True during an update. No graph may be built meanwhile. */
  upgrading = false
  /** The version after the latest successful update, or install by the person. Null before either. */
  latest: string | null = null

  constructor(private readonly deps: GraphifyDeps) {}

  async autoInstallGraphify(): Promise<void> {
    const { programs, log, changed } = this.deps
    if (!(await programs.tool('uv')).installed) return
    const { code } = await this.install(GRAPHIFY_INSTALL_ARGS)
    log('harness.autoInstall', { tool: 'graphify', code })
    changed()
  }

  /** Installs the program because the person asked for it. Also installs uv if that is missing. */
  async installGraphify(): Promise<Outcome> {
    const { programs, log, changed, ensureUv } = this.deps
    if (!(await ensureUv(true))) return { ok: false, message: HARNESS_COPY.noUv }
    const result = await this.install(GRAPHIFY_INSTALL_ARGS)
    const ok = result.code === 0
    if (ok) this.latest = (await programs.tool('graphify')).version
    log('harness.install', { tool: 'graphify', code: result.code })
    changed()
    return { ok, message: ok ? HARNESS_COPY.installed('graphify') : whyFailed(result) }
  }

  async updateGraphify(): Promise<'absent' | 'busy' | 'failed' | 'current' | 'updated' | 'rolledBack'> {
    const { installed, version } = await this.deps.programs.tool('graphify')
    if (!installed) return 'absent'
    if (this.upgrading || this.deps.building()) return 'busy'
    this.upgrading = true
    try {
      return await this.update(version)
    } finally {
      this.upgrading = false
      this.deps.changed()
    }
  }

  /** Whether the program can still read a graph, checked with a small one. */
  async graphifyReads(): Promise<boolean> {
    const folder = await mkdtemp(path.join(tmpdir(), 'pelmoria-graphify-probe-'))
    try {
      await mkdir(path.join(folder, 'graphify-out'))
      await writeFile(path.join(folder, 'graphify-out', 'graph.json'), EMPTY_GRAPH)
      const { code } = await this.deps.programs.run('graphify', ['explain', GRAPHIFY_PROBE], { cwd: folder })
      return code !== null && READ_CODES.includes(code)
    } finally {
      await rm(folder, { recursive: true, force: true })
    }
  }

  /** Updates the program, and restores the old version when the new one cannot read graphs. */
  private async update(from: string | null) {
    const { programs, log } = this.deps
    if (!(await programs.tool('uv')).installed) return 'failed'
    const readBefore = await this.graphifyReads()
    const result = await this.install(GRAPHIFY_INSTALL_ARGS)
    const { code } = result
    const { installed, version: to } = await programs.tool('graphify')

    if (installed && (!readBefore || (await this.graphifyReads()))) {
      if (code === 0) this.latest = to
      const error = code === 0 ? undefined : whyFailed(result)
      log('harness.autoUpdate', { tool: 'graphify', from, to, code, error })
      if (code !== 0) return 'failed'
      return to === from ? 'current' : 'updated'
    }
    const rollback = from === null ? null : (await this.install(graphifyAt(from))).code
    log('harness.autoUpdate', { tool: 'graphify', from, code, broken: true, rollback })
    return rollback === 0 ? 'rolledBack' : 'failed'
  }

  private install(args: string[]) {
    const { programs } = this.deps
    return programs.installOnce('graphify', () => uvToolInstall(programs.install, args))
  }
}
