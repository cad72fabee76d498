/*
 * Shows whether a hub token is stored, and lets the person save or clear one. The badge and the
 * clear action follow `status`, so they change when the parent passes a new one. A saved token
 * goes to the engine, and the field is emptied only after that call succeeds, so a refused token
 * does not trigger the emptying.
 */
import { Badge, Notice } from '../../kit'
import { KeyForm } from '../../settings/harness/key-form'
import { Footnote, Row } from '../../settings/parts'
import type { LocalPart } from './local-install'
import { LOCAL_COPY } from './texts'
import { useAct } from './use-act'

/** The token with which some models are downloaded. */
export const HubToken = ({ client, status, reload }: LocalPart) => {
  const { busy, note, act } = useAct(reload)
  return (
    <Row
      name={
        <>
          {LOCAL_COPY.token}
          <Badge tone={status.token ? 'done' : 'quiet'}>
            {status.token ? LOCAL_COPY.tokenSet : LOCAL_COPY.tokenUnset}
          </Badge>
        </>
      }
    >
      <KeyForm
        label={LOCAL_COPY.token}
        placeholder={LOCAL_COPY.tokenPlaceholder}
        saveLabel={LOCAL_COPY.tokenSave}
        busy={busy}
        onSave={(token, empty) => act(() => client.call('image.local.setToken', { token }).then(empty))}
        clear={
          status.token
            ? {
                label: LOCAL_COPY.tokenClear,
                // Offered only while a token is stored, as `clear` is undefined otherwise.
                run: () => act(() => client.call('image.local.clearToken', {})),
              }
            : undefined
        }
      />
      <Footnote>{LOCAL_COPY.tokenLead}</Footnote>
      {note && <Notice {...note} />}
    </Row>
  )
}
