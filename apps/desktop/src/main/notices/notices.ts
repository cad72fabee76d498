import {
  clustersOf,
  type EngineEvent,
  idOfKey,
  isKeyOf,
  NOTICES_CHANNELS,
  type NoticeTarget,
  type WaitNotice,
} from '@pelmoria/contract'
import { push, serve } from '../bridge/serve'
import type { AppWindow, DesktopPlatform } from '../platform'

const SEEN_MAX = 500
const TITLE_MAX = 60
const ON_SCREEN_MAX = 16
const CONVERSATION = /^[\w:-]{1,128}$/

interface NoticesDeps {
  platform: Pick<DesktopPlatform, 'handle' | 'on' | 'notify'>
  /** The main window, while it lives. */
  win(): AppWindow | null
  /** Brings the main window up. */
  open(): Promise<void>
  /** Nothing is shown. */
  quiet: boolean
}

export const startNotices = (deps: NoticesDeps): Notices => {
  const notices = new Notices(deps)
  serve(
    deps.platform,
    NOTICES_CHANNELS,
    { from: deps.win },
    { viewing: (_, viewing) => notices.setViewing(viewing) },
  )
  return notices
}

/** Tells the person, by notices of the system, what waits for them while they look elsewhere. */
class Notices {
  /** The conversations that the main window's page shows; "zun" is the assistant's. */
  private onScreen: readonly string[] = []
  /** The latest approvals that were told, or that the person saw by themselves. */
  private readonly seen = new Set<string>()
  private readonly shown = new Map<string, { close(): void }>()

  constructor(private readonly deps: NoticesDeps) {}

  /** Takes what the main window's page says that it shows. */
  setViewing(viewing: unknown): void {
    this.onScreen = conversationsIn(viewing)
  }

  /** Something that the person should know, but need not answer. */
  readonly notify = (title: string, body: string): void => {
    this.show(title, body, { kind: 'app' })
  }

  /** Something that waits for the person. */
  readonly waiting = (notice: WaitNotice): void => {
    const { approvalId: id, title, body } = notice
    if (this.seen.has(id)) return
    this.seen.add(id)
    for (const oldest of [...this.seen].slice(0, -SEEN_MAX)) this.seen.delete(oldest)
    const target = targetOf(notice)
    if (this.isLookingAt(target)) return
    const shown = this.show(shorten(title), body, target)
    if (shown) this.shown.set(id, shown)
  }

  /** What was decided elsewhere needs no notice any more. */
  readonly onEvent = (event: EngineEvent): void => {
    if (event.type !== 'approval.decided') return
    const { id } = event.approval
    this.shown.get(id)?.close()
    this.shown.delete(id)
  }

  private show(title: string, body: string, target: NoticeTarget): { close(): void } | undefined {
    const { quiet, platform } = this.deps
    return quiet ? undefined : platform.notify({ title, body, click: () => void this.goTo(target) })
  }

  private async goTo(target: NoticeTarget): Promise<void> {
    await this.deps.open()
    push(this.deps.win(), NOTICES_CHANNELS, 'onOpen', target)
  }

  private isLookingAt(target: NoticeTarget): boolean {
    const window = this.deps.win()
    if (!window?.visible || window.minimized || !window.focused) return false
    return this.onScreen.includes(target.kind === 'session' ? target.key : target.kind)
  }
}

const conversationsIn = (viewing: unknown): string[] => {
  const { sessions } = (viewing ?? {}) as { sessions?: unknown }
  if (!Array.isArray(sessions)) return []
  return sessions.filter((id) => typeof id === 'string' && CONVERSATION.test(id)).slice(0, ON_SCREEN_MAX)
}

const targetOf = ({ sessionKey, projectId }: WaitNotice): NoticeTarget => {
  if (isKeyOf('zun', sessionKey)) return { kind: 'zun' }
  if (isKeyOf('room', sessionKey)) return { kind: 'room', roomId: idOfKey(sessionKey) }
  return { kind: 'session', key: sessionKey, projectId }
}

const shorten = (title: string): string => {
  const clusters = clustersOf(title)
  return clusters.length <= TITLE_MAX ? title : `${clusters.slice(0, TITLE_MAX).join('').trimEnd()}…`
}
