/*
 * Shows one local model with its size, license and state, and one button that fits the state:
 * download when missing, stop while downloading, remove when ready. The buttons call the engine
 * with the model's id. The row keeps no state of the model itself, so its badge moves on when the
 * parent passes a new model.
 */
import type { EngineClient, LocalModelView } from '@pelmoria/contract'
import { Badge, Button, Notice } from '../../kit'
import { Row } from '../../settings/parts'
import { sizeText } from './bytes'
import type { LocalPart } from './local-install'
import { LOCAL_COPY } from './texts'
import { useAct } from './use-act'

type Props = {
  m: LocalModelView
  /** Whether a token for the model hub is stored. */
  token: boolean
  client: EngineClient
  /**
   * Borrowed from `LocalPart`, so it stays the same function type as in the install part.
   */
  reload: LocalPart['reload']
}

/** One model that draws on this PC. */
export const ModelRow = ({ m, token, client, reload }: Props) => {
  // Renamed to `model` because the engine's methods take the id under that name.
  const { id: model, state, error } = m
  const { note, act } = useAct(reload)
  // A gated model needs a stored token. This matters only while the model is missing: it disables
  // the download and changes the badge, but a model that is ready can still be removed.
  const locked = m.gated && !token
  return (
    <Row
      name={
        <>
          {m.label}
          <Badge tone={state === 'ready' ? 'done' : 'quiet'}>{stateText(m, locked)}</Badge>
        </>
      }
      note={`${sizeText(m.bytes)} · ${LOCAL_COPY.vram(m.vramGb)}`}
      actions={
        <div className="contents">
          {state === 'missing' && (
            <Button
              disabled={locked}
              onClick={() => act(() => client.call('image.local.download', { model }))}
            >
              {LOCAL_COPY.download}
            </Button>
          )}
          {state === 'downloading' && (
            <Button onClick={() => act(() => client.call('image.local.cancel', { model }))}>
              {LOCAL_COPY.stop}
            </Button>
          )}
          {state === 'ready' && (
            <Button
              variant="ghost"
              className="text-danger"
              onClick={() => act(() => client.call('image.local.removeModel', { model }))}
            >
              {LOCAL_COPY.removeModel}
            </Button>
          )}
        </div>
      }
    >
      <p className="text-xs text-muted-foreground">
        {LOCAL_COPY.license}{' '}
        <a href={m.licenseUrl} target="_blank" rel="noreferrer" className="underline hover:text-foreground">
          {m.license}
        </a>
        {` · ${m.licenseNote}`}
      </p>
      {error && <Notice tone="failed">{error}</Notice>}
      {note && <Notice {...note} />}
    </Row>
  )
}

/**
 * Expects `locked` from the caller, since the model alone does not tell whether a token is stored.
 */
const stateText = ({ state, progress }: LocalModelView, locked: boolean): string => {
  if (state === 'ready') return LOCAL_COPY.ready
  // Rounds down, so 0.999 reads as 99 and not as a finished 100. A progress not yet known counts
  // as 0.
  if (state === 'downloading') return LOCAL_COPY.downloading(Math.floor((progress ?? 0) * 100))
  // Reached for whatever is neither ready nor downloading.
  return locked ? LOCAL_COPY.needToken : LOCAL_COPY.missing
}
