import { PageStore } from '../../kit'

/** Why there is no picture. "refused" is the system's decision, "cancelled" the person's. */
export type NoPicture = 'asking' | 'cancelled' | 'otherWindow' | 'refused' | 'gone'

const REQUEST = {
  video: { displaySurface: 'window', frameRate: { max: 30 } },
  audio: false,
  monitorTypeSurfaces: 'exclude',
  selfBrowserSurface: 'exclude',
  surfaceSwitching: 'exclude',
}

declare const CaptureController: new () => { setFocusBehavior(behavior: 'no-focus-change'): void }

const askForWindow = async (): Promise<MediaStream> => {
  // By default the browser brings the chosen window in front of ours.
  const controller = new CaptureController()
  controller.setFocusBehavior('no-focus-change')
  const options = { ...REQUEST, controller }
  return navigator.mediaDevices.getDisplayMedia(options)
}

const reasonOf = (error: unknown): NoPicture => {
  if (!(error instanceof DOMException) || error.name !== 'NotAllowedError') return 'gone'
  // If the operating system refuses, the browser's message is "Permission denied by system".
  return /system/i.test(error.message) ? 'refused' : 'cancelled'
}

const stopTracks = (stream: MediaStream) => {
  for (const track of stream.getTracks()) track.stop()
}

/**
 * The live picture of one window. A page cannot capture a given window: the person selects it in the browser's dialog.
 * To ask only once, the capture runs until its tab is closed.
 */
export class WindowCapture extends PageStore<{ picture: MediaStream | NoPicture }> {
  /** The pending request while the browser's dialog is open. */
  private request: Promise<MediaStream> | undefined

  constructor(
    private readonly source: string,
    private readonly onRefused: (refused: boolean) => void,
  ) {
    super({ picture: 'asking' })
  }

  /** Opens the dialog, unless it is open or the capture runs. The browser allows it only right after a click or key. */
  readonly start = (): void => {
    if (this.request || this.state.picture instanceof MediaStream) return
    const request = askForWindow()
    this.request = request
    this.set({ picture: 'asking' })
    request.then(
      (stream) => (this.request === request ? this.finishRequest(this.accept(stream)) : stopTracks(stream)),
      (error) => this.request === request && this.finishRequest(reasonOf(error)),
    )
  }

  stop(): void {
    this.request = undefined
    const { picture } = this.state
    if (picture instanceof MediaStream) stopTracks(picture)
    this.set({ picture: 'gone' })
  }

  private accept(stream: MediaStream): MediaStream | NoPicture {
    const [track] = stream.getVideoTracks()
    // Refuse any other window: a click on its picture would go to the expected window, unseen.
    if (track?.getSettings().deviceId !== this.source) {
      stopTracks(stream)
      return 'otherWindow'
    }
    track.addEventListener('ended', () => this.stop())
    return stream
  }

  private finishRequest(picture: MediaStream | NoPicture): void {
    this.request = undefined
    this.onRefused(picture === 'refused')
    this.set({ picture })
  }
}
