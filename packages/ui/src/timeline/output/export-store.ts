import type { EngineClient, EngineEvent, ExportView } from '@pelmoria/contract'
import { PageStore } from '../../kit'
import type { TimelineDesk } from '../desk/timeline-desk'
import { titleOf } from '../display'

/** The newest export of one timeline, whoever has started it. */
export class ExportStore extends PageStore<{ shown?: ExportView }> {
  /** The latest event about an export. A short export may end before `timeline.export` has returned its id. */
  private latest: ExportView | undefined

  constructor(
    private readonly client: EngineClient,
    private readonly sessionKey: string,
    private readonly file: string,
  ) {
    super({})
  }

  /** Called when its screen appears; returns the cleanup. The next screen shows an export that is still running. */
  open(): () => void {
    return () => {
      if (this.state.shown?.state !== 'running') this.set({ shown: undefined })
    }
  }

  async start(desk: TimelineDesk): Promise<void> {
    const { sessionKey, file } = this
    // The id stays empty until the engine has returned it.
    this.set({ shown: { id: '', name: titleOf(file), state: 'running', progress: 0 } })
    try {
      await desk.saved()
      const { id } = await this.client.call('timeline.export', { sessionKey, name: file })
      const { shown } = this.state
      if (shown?.id === '') this.set({ shown: this.latest?.id === id ? this.latest : { ...shown, id } })
    } catch (error) {
      if (this.state.shown?.id === '') this.set({ shown: undefined })
      desk.fail(error)
    }
  }

  handleEvent = (event: EngineEvent): void => {
    if (event.type !== 'timeline.export') return
    const { sessionKey, export: view } = event
    const { shown } = this.state
    // After a handoff, the events of a known export have the key of the next conversation.
    const isKnown = shown?.id === view.id
    if (!isKnown && (sessionKey !== this.sessionKey || view.name !== titleOf(this.file))) return
    this.latest = view
    if (!shown || isKnown || view.state === 'running') this.set({ shown: view })
  }
}
