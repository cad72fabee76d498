import type { EngineClient } from '@pelmoria/contract'
import { Button, Notice } from '../../kit'
import { MODELS_NOTICE } from '../texts'
import { useModels } from '../use-models'

/** Says that the speech models are not on this PC yet. Only the PC's own window can download them. */
export const MeetingModelsNotice = ({ client, remote }: { client: EngineClient; remote: boolean }) => {
  const { models, failure, download } = useModels(client)
  const lacking = models.filter(({ state }) => state !== 'ready')
  if (lacking.length === 0) return null
  const busy = lacking.some(({ state }) => state === 'downloading')
  const bytes = lacking.reduce((sum, model) => sum + model.bytes, 0)
  const why = failure ?? lacking.find(({ error }) => error)?.error
  return (
    <div
      role="note"
      aria-label={MODELS_NOTICE.label}
      className="flex flex-wrap items-center gap-x-3 gap-y-1 border-b bg-muted px-5 py-2 text-sm"
    >
      <p className="min-w-0 flex-1 basis-64">
        {busy ? MODELS_NOTICE.downloading : MODELS_NOTICE.missing(bytes)}
      </p>
      {!busy && remote && <p className="text-muted-foreground">{MODELS_NOTICE.atPc}</p>}
      {!busy && !remote && (
        <Button variant="outline" size="sm" onClick={download}>
          {MODELS_NOTICE.download}
        </Button>
      )}
      {why && (
        <Notice tone="failed" className="w-full">
          {why}
        </Notice>
      )}
    </div>
  )
}
