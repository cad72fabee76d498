import { setImmediate as nextTurn } from 'node:timers/promises'
import { fromB64, fromUtf8, toB64, utf8 } from '../bytes'
import { undefinedOnError } from '../crypto/box'
import { CHARS_PER_TURN } from '../turns'
import {
  type Direction,
  type E2EEFrame,
  openLongFrame,
  openMobileE2EEV2Frame,
  type PayloadKind,
  sealLongFrame,
  sealMobileE2EEV2Frame,
} from './frame'
import type { E2EEKeySchedule } from './key-schedule'

/**
 * One end of an encrypted connection. It counts the frames in each direction, so that each is accepted only once and in
 * order.
 */
export class Channel {
  readonly #schedule: E2EEKeySchedule
  readonly #me: Direction
  readonly #peer: Direction
  #inbound = 0n
  #outbound = 0n

  constructor(schedule: E2EEKeySchedule, me: Direction) {
    this.#schedule = schedule
    this.#me = me
    this.#peer = me === 'mobile-to-desktop' ? 'desktop-to-mobile' : 'mobile-to-desktop'
  }

  seal(payload: Uint8Array, kind: PayloadKind): E2EEFrame {
    return sealMobileE2EEV2Frame({ ...this.#stream(this.#me, kind), payload, counter: this.#outbound++ })
  }

  open(frame: E2EEFrame, kind: PayloadKind): Uint8Array | undefined {
    const payload = openMobileE2EEV2Frame({
      ...this.#stream(this.#peer, kind),
      frame,
      expectedCounter: this.#inbound,
    })
    if (payload) this.#inbound++
    return payload
  }

  sealText(text: string): string {
    return toB64(this.seal(utf8(text), 'text'))
  }

  openText(frameB64: string): string | undefined {
    const frame = undefinedOnError(() => fromB64(frameB64))
    const payload = frame && this.open(frame, 'text')
    return payload && fromUtf8(payload)
  }

  /**
   * Like `sealText`, but does not block the event loop, since a request may have 8 MiB. Wait for each call to finish
   * before the next one.
   */
  async sealTextInSteps(text: string): Promise<string> {
    if (text.length < CHARS_PER_TURN) return this.sealText(text)
    await nextTurn()
    const payload = utf8(text)
    await nextTurn()
    const counter = this.#outbound++
    const frame = await sealLongFrame({ ...this.#stream(this.#me, 'text'), payload, counter })
    await nextTurn()
    const frameB64 = toB64(frame)
    await nextTurn()
    return frameB64
  }

  /** Like `openText`, but does not block the event loop. Wait for each call to finish before the next one. */
  async openTextInSteps(frameB64: string): Promise<string | undefined> {
    if (frameB64.length < CHARS_PER_TURN) return this.openText(frameB64)
    await nextTurn()
    const frame = undefinedOnError(() => fromB64(frameB64))
    if (!frame) return undefined
    await nextTurn()
    const expectedCounter = this.#inbound
    const payload = await openLongFrame({ ...this.#stream(this.#peer, 'text'), frame, expectedCounter })
    if (!payload) return undefined
    this.#inbound++
    await nextTurn()
    const text = fromUtf8(payload)
    await nextTurn()
    return text
  }

  #stream(direction: Direction, payloadKind: PayloadKind) {
    const { mobileToDesktopKey, desktopToMobileKey, sessionId } = this.#schedule
    const key = direction === 'mobile-to-desktop' ? mobileToDesktopKey : desktopToMobileKey
    return { key, sessionId, direction, payloadKind }
  }
}
