import type { NoticeTarget } from '@pelmoria/contract'
import type { DesktopPlatform } from '../platform'

const HELD_MAX = 50

export interface Notice {
  title: string
  body: string
  /** What opens when the person clicks the notification. */
  target: NoticeTarget
}

export interface ShownNotice {
  close(): void
}

/** Shows system notifications, holds those that are open, and knows whether the system refuses them. */
export class SystemNotices {
  private readonly held = new Set<ShownNotice>()
  private refused = false

  constructor(
    private readonly platform: Pick<DesktopPlatform, 'notify'>,
    private readonly openTarget: (target: NoticeTarget) => void,
  ) {}

  /** Whether the latest notification could not be shown. */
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
        this.openTarget(target)
      },
      close: release,
      fail: () => {
        release()
        this.refused = true
      },
    })
    // The platform keeps a notification's handlers until it is closed, so close the oldest one.
    const [oldest] = this.held
    if (this.held.size > HELD_MAX) oldest?.close()
    return notice
  }
}
