import type { ChatMessage } from '@pelmoria/contract'
import { stricter, type TurnOrigin } from '../../approvals'
import { unansweredNote } from '../texts'
import { isAutomationTag } from './automation-tag'
import { type HeldMessage, isFromPerson, type PendingNote } from './turn-record'

/** Messages that the agent has not read yet. */
export class MessageQueue {
  #heldTexts: HeldMessage[] = []
  #waitingSlot = false
  #pendingNote: PendingNote | null = null
  /**
   * Messages of the person that the agent does not know, for example after a failed turn. They are repeated with the
   * person's next message. Undefined until the first turn after the application's start.
   */
  missed: Pick<HeldMessage, 'text' | 'images'> | null | undefined
  readonly #steeredMsgs = new Map<string, HeldMessage>()
  /** Messages that the pages show as waiting, by id. */
  readonly #queued = new Map<string, ChatMessage>()
  /** The projects and computers that the person tagged in messages whose turn has not begun. */
  readonly #ownerTags = new Map<string, string[]>()

  /** Messages that wait for their turn, the next one first. */
  get heldTexts(): readonly HeldMessage[] {
    return this.#heldTexts
  }

  /** Whether the first held message waits until another agent may start. */
  get waitingSlot(): boolean {
    return this.#waitingSlot
  }

  get pendingNote(): PendingNote | null {
    return this.#pendingNote
  }

  /** Messages that were added to the running turn and are still unread, by the agent's ids for them. */
  get steeredMsgs(): ReadonlyMap<string, HeldMessage> {
    return this.#steeredMsgs
  }

  get heldCount(): number {
    return this.#heldTexts.length
  }

  /**
   * Adds a message to the queue. The person's messages go before automations that have not begun, but not before a
   * message that resumes one: its "go on" would then be read as about the person's message.
   */
  hold(message: HeldMessage, at?: 'front'): void {
    if (at === 'front') this.#heldTexts.unshift(message)
    else if (isFromPerson(message)) {
      const isNewAutomation = ({ tag, resume }: HeldMessage) => isAutomationTag(tag) && !resume
      const automations = this.#heldTexts.filter(isNewAutomation)
      const others = this.#heldTexts.filter((held) => !isNewAutomation(held))
      this.#heldTexts = [...others, message, ...automations]
    } else this.#heldTexts.push(message)
  }

  takeNext(): HeldMessage | undefined {
    return this.#heldTexts.shift()
  }

  /** Removes the matching messages. An empty queue no longer waits for a slot. */
  remove(matches: (message: HeldMessage) => boolean): HeldMessage[] {
    const removed = this.#heldTexts.filter(matches)
    this.#heldTexts = this.#heldTexts.filter((message) => !removed.includes(message))
    this.#waitingSlot &&= this.heldCount > 0
    return removed
  }

  /** Gives a held message a less trusted origin. */
  makeOriginStricter(msgId: string, network: TurnOrigin): void {
    this.#heldTexts = this.#heldTexts.map((held) =>
      held.msgId === msgId ? { ...held, network: stricter(held.network, network) } : held,
    )
  }

  holdForChildSlot(message: HeldMessage): void {
    this.hold(message, 'front')
    this.#waitingSlot = true
  }

  endSlotWait(): void {
    this.#waitingSlot = false
  }

  /** Records a message that was sent into the running turn. */
  addSteered(sentId: string, message: HeldMessage): void {
    this.#steeredMsgs.set(sentId, message)
  }

  takeSteered(sentId: string): HeldMessage | undefined {
    return take(this.#steeredMsgs, sentId)
  }

  takeAllSteered(): HeldMessage[] {
    const steered = [...this.#steeredMsgs.values()]
    this.#steeredMsgs.clear()
    return steered
  }

  /** Moves the messages that were added to the turn to the front of the queue, to begin turns of their own. */
  holdSteered(): void {
    this.#heldTexts.unshift(...this.takeAllSteered())
  }

  markQueued(message: ChatMessage): void {
    this.#queued.set(message.id, message)
  }

  isQueued(msgId: string): boolean {
    return this.#queued.has(msgId)
  }

  /** Returns the message if the pages showed it as waiting. */
  unmarkQueued(msgId: string): ChatMessage | undefined {
    return take(this.#queued, msgId)
  }

  setTags(msgId: string, tags: string[]): void {
    if (tags.length > 0) this.#ownerTags.set(msgId, tags)
  }

  tagsOf(msgId: string): string[] {
    return this.#ownerTags.get(msgId) ?? []
  }

  takeTags(msgId: string): string[] {
    return take(this.#ownerTags, msgId) ?? []
  }

  /**
   * The text of a turn may repeat earlier messages that the agent missed, inside a note. Returns it without the note's
   * own words, and no longer counts these messages as missed.
   */
  dropMissedNote(text: string): string {
    const missedText = this.missed?.text ?? ''
    const note = unansweredNote(missedText)
    if (!text.includes(note)) return text
    this.missed = null
    return text.replace(note, () => `${missedText}\n\n`)
  }

  setNote(note: PendingNote | null): void {
    this.#pendingNote = note
  }

  /** Returns the pending note and removes it. Empty when the turn's origin is more trusted than the note's. */
  takeNote(network: TurnOrigin): string {
    const note = this.#pendingNote
    if (!note || stricter(network, note.network) !== network) return ''
    this.#pendingNote = null
    return note.text
  }
}

const take = <Value>(map: Map<string, Value>, key: string): Value | undefined => {
  const value = map.get(key)
  map.delete(key)
  return value
}
