import { type EngineClient, type FilePart, MAIL_FILES_MAX } from '@pelmoria/contract'
import { type FormEvent, useEffect, useRef, useState } from 'react'
import { formatBytes, uploadFile } from '../attachments'
import { Button, fieldClass, IconButton, Notice, PaperclipIcon, XIcon } from '../kit'
import { DRAFT_LINES, type DraftField, type EditedDraft, openEdits } from './open-edits'
import { MAIL_UI } from './texts'

interface Props {
  client: EngineClient
  accountId: string
  /** Of its thread, in `openEdits`. */
  editKey: string
  draft: EditedDraft
  onEnd: (saved: boolean) => Promise<void>
}

export const DraftEditor = ({ client, accountId, editKey, draft, onEnd }: Props) => {
  const [form, setForm] = useState(openEdits.get(editKey)?.form ?? draft)
  const [files, setFiles] = useState<(FilePart | File)[]>(openEdits.get(editKey)?.files ?? draft.files)
  useEffect(() => {
    if (form !== draft || files !== draft.files) openEdits.set(editKey, { draft, form, files })
  }, [editKey, draft, form, files])
  const [busy, setBusy] = useState<'uploading' | 'saving'>()
  const [problem, setProblem] = useState<string>()
  const picker = useRef<HTMLInputElement>(null)
  const box = useRef<HTMLFormElement>(null)
  useEffect(() => void box.current?.scrollIntoView({ block: 'nearest' }), [])
  const weight = files.reduce((sum, { size }) => sum + size, 0)
  const tooHeavy = weight > MAIL_FILES_MAX

  const save = async () => {
    const keep = files.flatMap((file) => (file instanceof File ? [] : file.partId))
    const uploads: string[] = []
    for (const file of files.filter((one) => one instanceof File)) {
      setBusy('uploading')
      uploads.push(await uploadFile(client, file))
    }
    setBusy('saving')
    const { draftId, replyTo, to, cc, bcc, subject, body } = form
    await client.call('mailbox.saveDraft', {
      accountId,
      ...(draftId ? { draftId } : { replyTo }),
      to,
      ...(cc.trim() && { cc }),
      ...(bcc.trim() && { bcc }),
      subject,
      body,
      ...((keep.length < draft.files.length || uploads.length > 0) && { keep }),
      ...(uploads.length > 0 && { uploads }),
    })
    await onEnd(true)
  }
  const submit = async (event: FormEvent) => {
    event.preventDefault()
    if (tooHeavy || busy) return
    setProblem(undefined)
    await save().catch(({ message }: Error) => setProblem(message))
    setBusy(undefined)
  }
  const field = (name: DraftField) => ({
    value: form[name],
    readOnly: busy !== undefined,
    onChange: ({ target: { value } }: { target: { value: string } }) =>
      setForm((now) => ({ ...now, [name]: value })),
  })

  return (
    <form
      ref={box}
      onSubmit={submit}
      className="flex scroll-my-4 flex-col gap-2 rounded-xl border p-3 text-sm"
    >
      {DRAFT_LINES.map((name) => (
        <label key={name} className="flex items-center gap-2">
          <span className="w-14 shrink-0 text-xs text-muted-foreground">{MAIL_UI[name]}</span>
          <input {...field(name)} spellCheck={name === 'subject'} className={fieldClass('min-w-0')} />
        </label>
      ))}
      {/* biome-ignore lint/a11y/noAutofocus: the person has just asked to write */}
      <textarea {...field('body')} autoFocus aria-label={MAIL_UI.body} rows={10} className={fieldClass()} />
      {files.length > 0 && (
        <ul aria-label={MAIL_UI.files}>
          {files.map((file, at) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the same file may be attached twice
            <li key={at} className="flex items-center gap-2">
              <span className="truncate">{file.name}</span>
              <span className="mr-auto shrink-0 text-xs text-muted-foreground">{formatBytes(file.size)}</span>
              <IconButton
                size="sm"
                label={MAIL_UI.detach(file.name)}
                disabled={!!busy}
                onClick={() => setFiles(files.toSpliced(at, 1))}
              >
                <XIcon size={14} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      {tooHeavy && <Notice tone="failed">{MAIL_UI.filesTooBig((weight / 1024 ** 2).toFixed(1))}</Notice>}
      {draft.draftId && <p className="text-xs text-muted-foreground">{MAIL_UI.plainNote}</p>}
      {problem !== undefined && <Notice tone="failed">{problem}</Notice>}
      <div className="flex flex-wrap items-center justify-end gap-2">
        <input
          ref={picker}
          type="file"
          multiple
          hidden
          onChange={({ target }) => {
            setFiles([...files, ...(target.files ?? [])])
            target.value = '' // or the same file could not be picked again
          }}
        />
        <Button variant="ghost" className="mr-auto" disabled={!!busy} onClick={() => picker.current?.click()}>
          <PaperclipIcon size={14} />
          {MAIL_UI.attach}
        </Button>
        <Button disabled={!!busy} onClick={() => onEnd(false)}>
          {MAIL_UI.cancel}
        </Button>
        <Button type="submit" variant="primary" disabled={tooHeavy} loading={busy && MAIL_UI[busy]}>
          {MAIL_UI.save}
        </Button>
      </div>
    </form>
  )
}
