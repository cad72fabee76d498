import { type EngineClient, MAIL_FILES_MAX } from '@pelmoria/contract'
import { type FormEvent, useEffect, useEffectEvent, useLayoutEffect, useRef } from 'react'
import { formatBytes } from '../attachments'
import {
  Button,
  caretToEnd,
  FileInput,
  fieldClass,
  IconButton,
  Notice,
  PaperclipIcon,
  usePageStore,
  XIcon,
} from '../kit'
import { DRAFT_LINES, type DraftEdit, type DraftField } from './draft-edit'
import { MAIL_UI } from './texts'

interface Props {
  client: EngineClient
  accountId: string
  edit: DraftEdit
  onEnd: (saved: boolean) => Promise<void>
}

export const DraftEditor = ({ client, accountId, edit, onEnd }: Props) => {
  const { form, files, busy, problem, ended } = usePageStore(edit)
  const end = useEffectEvent(onEnd)
  // A layout effect, since this form must not receive what is typed after "cancel".
  useLayoutEffect(() => {
    if (ended) void end(ended === 'saved')
  }, [ended])
  const picker = useRef<HTMLInputElement>(null)
  const box = useRef<HTMLFormElement>(null)
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new file or an error may push the buttons out of view
  useEffect(() => void box.current?.scrollIntoView({ block: 'nearest' }), [files.length, problem])
  const weight = files.reduce((sum, { size }) => sum + size, 0)
  const tooHeavy = weight > MAIL_FILES_MAX

  const submit = (event: FormEvent) => {
    event.preventDefault()
    if (!tooHeavy) void edit.save(client, accountId)
  }
  const field = (name: DraftField) => ({
    value: form[name],
    readOnly: busy !== undefined,
    onChange: ({ target }: { target: { value: string } }) => edit.write(name, target.value),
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
      <textarea
        {...field('body')}
        ref={caretToEnd}
        // biome-ignore lint/a11y/noAutofocus: the person has just asked to write
        autoFocus
        aria-label={MAIL_UI.body}
        rows={10}
        className={fieldClass()}
      />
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
                onClick={() => edit.detach(at)}
              >
                <XIcon size={14} />
              </IconButton>
            </li>
          ))}
        </ul>
      )}
      {tooHeavy && <Notice tone="failed">{MAIL_UI.filesTooBig((weight / 1024 ** 2).toFixed(1))}</Notice>}
      {edit.draft.draftId && <p className="text-xs text-muted-foreground">{MAIL_UI.plainNote}</p>}
      {problem !== undefined && <Notice tone="failed">{problem}</Notice>}
      <div className="flex flex-wrap items-center justify-end gap-2">
        <FileInput ref={picker} multiple onFiles={(files) => edit.attach(files)} />
        <Button variant="ghost" className="mr-auto" disabled={!!busy} onClick={() => picker.current?.click()}>
          <PaperclipIcon size={14} />
          {MAIL_UI.attach}
        </Button>
        <Button disabled={!!busy} onClick={() => edit.cancel()}>
          {MAIL_UI.cancel}
        </Button>
        <Button type="submit" variant="primary" disabled={tooHeavy} loading={busy && MAIL_UI[busy]}>
          {MAIL_UI.save}
        </Button>
      </div>
    </form>
  )
}
