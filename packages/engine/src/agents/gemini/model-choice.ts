import { type Fields, fields, text } from '@pelmoria/contract'
import type { AgentChildOptions } from '../agent'
import type { GeminiLaunch } from '../providers/gemini-launch'
import { StartRefused } from '../start-failure'
import { agyModels, configDefault } from './config-options'
import { ACP_COPY } from './texts'

/** The agent's current model and the one that the person wants. */
export class ModelChoice {
  /** Null for the model with which the session started. */
  wanted: string | null
  private initial: string | null = null
  private current: string | null = null
  private offered: string[] = []

  constructor(
    private readonly kind: GeminiLaunch['kind'],
    private readonly options: Pick<AgentChildOptions, 'model' | 'modelOffered'>,
    private readonly request: (method: string, params: object) => Promise<unknown>,
  ) {
    this.wanted = options.model ?? null
  }

  /** Reads the models from the response that opened the session. */
  readSession({ configOptions, models }: Fields): void {
    if (this.kind === 'agy') this.readOptions(configOptions)
    else this.current = text(fields(models).currentModelId) ?? null
    this.initial = this.current
  }

  /** Changes to the wanted model before a turn. Returns a note for the person if that fails. */
  async apply(): Promise<string | null> {
    const target = this.wanted ?? this.initial
    if (target === null || target === this.current) return null
    if (!(await this.isOffered(target))) {
      this.wanted = null
      return ACP_COPY.noModel(target)
    }
    try {
      await this.change(target)
      return null
    } catch (error) {
      if (error instanceof StartRefused) throw error
      this.wanted = this.current // do not retry in later turns
      return ACP_COPY.modelFailed(target)
    }
  }

  private async isOffered(model: string): Promise<boolean> {
    if (this.kind === 'agy') return this.offered.includes(model)
    if (this.wanted === null || !this.options.modelOffered) return true
    return this.options.modelOffered(model).catch(() => true) // if that is unknown, the program reports an error itself
  }

  private async change(model: string): Promise<void> {
    if (this.kind === 'gemini') {
      await this.request('session/set_model', { modelId: model })
      this.current = model
      return
    }
    const answer = await this.request('session/set_config_option', { configId: 'model', value: model })
    const { configOptions } = fields(answer)
    // Only in its default mode does the program ask before changes.
    if (!configDefault(configOptions)) throw new StartRefused(ACP_COPY.policy)
    this.readOptions(configOptions)
  }

  private readOptions(configOptions: unknown): void {
    const { current, options } = agyModels(configOptions)
    this.current = current
    this.offered = options.map(({ id }) => id)
  }
}
