import type { DesktopShell, EngineClient } from '@pelmoria/contract'
import { ChatMarkdown } from '../../chat'
import { useAnswer } from '../../client/use-answer'
import { Button, FailedState, LoadingState, mayTakeFocus, tooltip } from '../../kit'
import { fileName } from '../file-name'
import { FILES_COPY } from './texts'

interface Props {
  client: EngineClient
  sessionKey: string
  path: string
  shell?: DesktopShell
  onBack(): void
}

/** A text file that the agent wrote, read again after each of its turns. */
export const FileView = ({ client, sessionKey, path, shell, onBack }: Props) => {
  const {
    answer: file,
    problem,
    reload,
  } = useAnswer(
    client,
    'file.read',
    { sessionKey, path },
    (event) => event.type === 'turn.ended' && event.sessionKey === sessionKey,
  )
  const body = () => {
    if (problem !== undefined) return <FailedState onRetry={reload}>{problem}</FailedState>
    if (!file) return <LoadingState>{FILES_COPY.fileLoading}</LoadingState>
    if (/\.txt$/i.test(path))
      return <pre className="font-mono text-sm wrap-anywhere whitespace-pre-wrap">{file.text}</pre>
    return <ChatMarkdown key={file.updatedAt} text={file.text} fromStart />
  }
  return (
    <>
      <div className="mb-3 flex flex-wrap items-center justify-between gap-y-1 border-b border-border pb-2">
        <Button autoFocus={mayTakeFocus()} size="sm" onClick={onBack}>
          <span aria-hidden>‹ </span>
          {FILES_COPY.fileBack}
        </Button>
        {shell && (
          <Button variant="ghost" size="sm" onClick={() => shell.openPath(path)}>
            {FILES_COPY.fileOpenOs}
          </Button>
        )}
        <h3 {...tooltip(path)} className="w-full truncate text-sm font-semibold">
          {fileName(path)}
        </h3>
      </div>
      {body()}
    </>
  )
}
