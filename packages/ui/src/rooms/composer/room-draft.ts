import { ROOM_FILE_BYTES, ROOM_FILE_MAX, ROOM_IMAGE_MAX, type RoomImage } from '@pelmoria/contract'
import { PageStore } from '../../kit'
import { ROOM } from '../texts'

/**
 * Call `clearAttachments` once the pictures and files are being uploaded: it removes them from the composer, and the
 * next message can be sent.
 */
export type RoomSend = (
  text: string,
  images: RoomImage[],
  files: File[],
  clearAttachments: () => void,
) => Promise<void>

export interface DraftState {
  text: string
  error: string | null
  pictures: { key: number; image: RoomImage }[]
  /** How many pictures are still being encoded. */
  reading: number
  files: { key: number; file: File }[]
}

export const isPicture = (file: File) => file.type.startsWith('image/')

export const canSend = ({ text, pictures, files, reading }: DraftState) =>
  reading === 0 && (text.trim() !== '' || pictures.length + files.length > 0)

/** The message that is being written in a room. */
export class RoomDraft extends PageStore<DraftState> {
  private keys = 0
  private sending = false
  /** Messages whose text is sent only after their files. */
  private readonly waiting = new Set<{ text: string }>()

  constructor(private readonly encode: (file: File) => Promise<RoomImage>) {
    super({ text: '', error: null, pictures: [], reading: 0, files: [] })
  }

  /** An empty text also clears the error, such as a note about missing files. */
  setText = (text: string): void => this.set(text ? { text } : { text, error: null })

  warn = (error: string | null): void => this.set({ error })

  /** Puts unsent texts back, in front of the current text. */
  restore = (...texts: string[]): void =>
    this.set({ text: [...texts, this.state.text].filter(Boolean).join('\n') })

  /** All text that quitting would lose: messages that wait for their files, and the current text. */
  unsent = (): string =>
    [...[...this.waiting].map(({ text }) => text), this.state.text].filter(Boolean).join('\n')

  addPictures = (picked: File[]): void => {
    const images = picked.filter(isPicture)
    const taken = images.slice(0, ROOM_IMAGE_MAX - this.state.pictures.length - this.state.reading)
    const tooMany = taken.length < images.length ? ROOM.imageTooMany(ROOM_IMAGE_MAX) : null
    this.set({
      reading: this.state.reading + taken.length,
      error: images.length > 0 ? tooMany : ROOM.notAnImage,
    })
    for (const file of taken) {
      const finishReading = (change: Partial<DraftState>) =>
        this.set({ ...change, reading: this.state.reading - 1 })
      this.encode(file).then(
        (image) => finishReading({ pictures: [...this.state.pictures, { key: ++this.keys, image }] }),
        ({ message }: Error) =>
          finishReading({ error: message === 'image_too_big' ? ROOM.imageTooBig : ROOM.notAnImage }),
      )
    }
  }

  addDocs = (picked: File[]): void => {
    const fitting = picked.filter(({ size }) => size <= ROOM_FILE_BYTES)
    const tooBig = picked.find(({ size }) => size > ROOM_FILE_BYTES)
    const taken = fitting.slice(0, ROOM_FILE_MAX - this.state.files.length)
    const tooMany = taken.length < fitting.length ? ROOM.fileTooMany(ROOM_FILE_MAX) : null
    this.set({
      files: [...this.state.files, ...taken.map((file) => ({ key: ++this.keys, file }))],
      error: tooBig ? ROOM.fileTooBig(tooBig.name) : tooMany,
    })
  }

  /** `dropped` contains only the files. `hadFolders` tells that folders were dropped too. */
  drop(
    dropped: File[],
    hadFolders: boolean,
    { canAttach, canFiles }: { canAttach: boolean; canFiles: boolean },
  ) {
    const pictures = canAttach ? dropped.filter(isPicture) : []
    const rest = dropped.filter((file) => !pictures.includes(file))
    if (pictures.length > 0) this.addPictures(pictures)
    if (rest.length > 0 && canFiles) this.addDocs(rest)
    if (hadFolders) this.set({ error: ROOM.noFolders })
    else if (rest.length > 0 && !canFiles) this.set({ error: canAttach ? ROOM.notAnImage : ROOM.filesOff })
  }

  remove = (...keys: number[]): void => {
    const stays = ({ key }: { key: number }) => !keys.includes(key)
    this.set({ pictures: this.state.pictures.filter(stays), files: this.state.files.filter(stays) })
  }

  /**
   * Sends the draft. The next message can be sent as soon as the pictures and files are being uploaded, which may take
   * minutes. What the person types or adds meanwhile stays. After a failure the text returns to the box; `afterComposition`
   * delays that until no syllable is being composed.
   */
  async send(onSend: RoomSend, afterComposition = (change: () => void) => change()): Promise<void> {
    if (this.sending || !canSend(this.state)) return
    const { text, pictures, files } = this.state
    let attachmentsCleared = false
    const clearAttachments = () => {
      if (attachmentsCleared) return
      attachmentsCleared = true
      this.sending = false
      this.remove(...[...pictures, ...files].map(({ key }) => key))
    }
    const message = { text }
    if (files.length > 0) this.waiting.add(message)
    this.sending = true
    this.set({ text: '' })
    try {
      await onSend(
        text.trim(),
        pictures.map(({ image }) => image),
        files.map(({ file }) => file),
        clearAttachments,
      )
      clearAttachments()
      this.waiting.delete(message)
      this.set({ error: null })
    } catch (error) {
      if (!attachmentsCleared) this.sending = false
      this.set({ error: (error as Error).message })
      afterComposition(() => {
        this.waiting.delete(message)
        this.restore(text)
      })
    }
  }
}
