import type { EngineClient, EngineEvent, ExportView } from '@pelmoria/contract'
import { PageStore } from '../../kit'
import type { TimelineDesk } from '../desk/timeline-desk'
import { titleOf } from '../display'

/** The newest export of one timeline, whoever has started it. */
export class ExportStore extends PageStore<{ shown?: ExportView }> {
  private readonly call: EngineClient['call']
  private readonly sessionKey: string
  private readonly desk: TimelineDesk
  /** It may end before the engine has answered with its id. */
  private heard: ExportView | undefined

  constructor({ call }: EngineClient, sessionKey: string, desk: TimelineDesk) {
    super({})
    this.call = call
    this.sessionKey = sessionKey
    this.desk = desk
  }

  private get title(): string {
    return titleOf(this.desk.state.file.name)
  }

  start = async (): Promise<void> => {
    const { sessionKey, desk, title } = this
    this.set({ shown: { id: '', name: title, state: 'running', progress: 0 } })
    try {
      await desk.saved()
      const { id } = await this.call('timeline.export', { sessionKey, name: desk.state.file.name })
      const { shown } = this.state
      if (shown?.id === '') this.set({ shown: this.heard?.id === id ? this.heard : { ...shown, id } })
    } catch (error) {
      if (this.state.shown?.id === '') this.set({ shown: undefined })
      desk.fail(error)
    }
  }

  hear = (event: EngineEvent): void => {
    if (event.type !== 'timeline.export' || event.sessionKey !== this.sessionKey) return
    const { export: view } = event
    if (view.name !== this.title) return
    this.heard = view
    const { shown } = this.state
    if (!shown || shown.id === view.id || view.state === 'running') this.set({ shown: view })
  }
}
