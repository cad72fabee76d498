import type { Gain, Media, Page, PageAudioContext } from './page'

/**
 * The browser cannot mute a window from outside, so the page does it: it mutes media elements and routes audio contexts
 * through a volume control of ours. Returns the function that switches the sound. Sandboxed frames are not muted.
 */
export function soundSwitch(page: Page): (muted: boolean) => void {
  let muted = false
  const sources = new Set<WeakRef<Media | Gain>>()
  const seen = new WeakSet<Media>()
  /** Elements that were muted here. Only those are unmuted again. */
  const silenced = new WeakSet<Media>()
  const volumes = new WeakMap<PageAudioContext, Gain>()

  const applyMute = (source: Media | Gain) => {
    if ('gain' in source) source.gain.value = muted ? 0 : 1
    else if (muted && !source.muted) {
      silenced.add(source)
      source.muted = true
    } else if (!muted && silenced.delete(source)) source.muted = false
  }

  const trackMedia = (media: Media) => {
    if (!seen.has(media)) {
      seen.add(media)
      sources.add(new WeakRef(media))
      media.addEventListener('volumechange', () => applyMute(media))
    }
    applyMute(media)
  }
  page.addEventListener('play', ({ target }) => trackMedia(target as Media), true)
  // Events of an element outside the document do not reach the page.
  const { play } = page.HTMLMediaElement.prototype
  page.HTMLMediaElement.prototype.play = function () {
    trackMedia(this)
    return play.call(this)
  }

  const { connect, disconnect } = page.AudioNode.prototype
  /** The arguments for `connect`, with our volume control in place of the speakers. Undefined for any other target. */
  const throughVolume = (context: PageAudioContext, [to, ...rest]: unknown[]): unknown[] | undefined => {
    // an offline context renders to a file, which must keep its sound
    if (to !== context.destination || 'startRendering' in context) return undefined
    let volume = volumes.get(context)
    if (!volume) {
      volume = context.createGain()
      connect.call(volume, to)
      volumes.set(context, volume)
      sources.add(new WeakRef(volume))
      applyMute(volume)
    }
    return [volume, ...rest]
  }
  page.AudioNode.prototype.connect = function (...args) {
    return connect.apply(this, throughVolume(this.context, args) ?? args) && args[0]
  }
  page.AudioNode.prototype.disconnect = function (...args) {
    disconnect.apply(this, throughVolume(this.context, args) ?? args)
  }

  return (on) => {
    muted = on
    for (const ref of sources) {
      const source = ref.deref()
      if (source) applyMute(source)
      else sources.delete(ref)
    }
  }
}
