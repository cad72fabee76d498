import type { NoticeTarget } from '@pelmoria/contract'
import type { DesktopPlatform } from '../platform'

const HELD_MAX = 50

export interface Notice {
  title: string
  body: string
  /** Where a click leads. */
  target: NoticeTarget
}

export interface ShownNotice {
  close(): void
}

/** The system notifications that are up, and whether the system shows them at all. */
export class SystemNotices {
  private readonly held = new Set<ShownNotice>()
  private refused = false

  constructor(
    private readonly platform: Pick<DesktopPlatform, 'notify'>,
    private readonly go: (target: NoticeTarget) => void,
  ) {}

  /** The latest notification failed to show. */
  get blocked(): boolean {
    return this.refused
  }

  readonly show = ({ title, body, target }: Notice): ShownNotice => {
    const release = () => void this.held.delete(notice)
    const notice: ShownNotice = {
      close: () => {
        release()
        shown.close()
      },
    }
    this.held.add(notice)
    const shown = this.platform.notify({
      title,
      body,
      show: () => {
        this.refused = false
      },
      click: () => {
        release()
        this.go(target)
      },
      close: release,
      fail: () => {
        release()
        this.refused = true
      },
    })
    // The platform keeps a notification's handlers until it is closed, so closing is the way to release one.
    const [oldest] = this.held
    if (this.held.size > HELD_MAX) oldest?.close()
    return notice
  }
}
