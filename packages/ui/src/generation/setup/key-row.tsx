/*
 * Shows how one provider is paid for and lets the person change it. A provider paid by credits
 * gets a note in place of the badge and the key form, even if a key is set. Saving, clearing and
 * switching all go through one `act`, so they share one busy state and one notice.
 */
import type { EngineClient, ImageProvider, KeySource, VideoProvider } from '@pelmoria/contract'
import { Badge, Notice, Segments } from '../../kit'
import { KeyForm } from '../../settings/harness/key-form'
import { Footnote, Row } from '../../settings/parts'
import { KEYS } from './texts'
import { useAct } from './use-act'

/**
 * Only picture providers have a source and may switch. The undefined fields of the video case let
 * a check of `canSwitch` narrow the type to a picture provider, which `image.setKeySource` needs.
 */
type Props = {
  set: boolean
  client: EngineClient
  reload: () => unknown
} & (
  | { provider: ImageProvider; source: KeySource; canSwitch: boolean }
  | { provider: VideoProvider; source?: undefined; canSwitch?: undefined }
)

/**
 * Pairs of value and label. `as const` keeps the values as literal types, so the chosen one fits
 * the call. Choosing the source already in use makes no call.
 */
const SOURCES = [
  ['byok', KEYS.source.byok],
  ['credits', KEYS.source.credits],
] as const

/** One provider: its key, or the credits that pay in its place. */
export const KeyRow = ({ set, client, reload, ...row }: Props) => {
  // `row` stays whole beside this, because the narrowing works on `row.provider` and not on this
  // copy.
  const { provider } = row
  const label = KEYS.provider[provider]
  const { busy, note, act } = useAct(reload)
  // False for video providers, whose source is undefined.
  const byCredits = row.source === 'credits'
  return (
    <Row
      name={
        <>
          {label}
          {!byCredits && <Badge tone={set ? 'done' : 'quiet'}>{set ? KEYS.set : KEYS.unset}</Badge>}
        </>
      }
      actions={
        row.canSwitch && (
          <Segments
            label={KEYS.sourceLabel(label)}
            options={SOURCES}
            chosen={row.source}
            onChoose={(source) =>
              source !== row.source &&
              act(
                () => client.call('image.setKeySource', { provider: row.provider, source }),
                KEYS.switched(label, KEYS.source[source]),
              )
            }
          />
        )
      }
    >
      {byCredits ? (
        <Footnote>{KEYS.creditsNote}</Footnote>
      ) : (
        <>
          <KeyForm
            label={KEYS.field(label)}
            placeholder={KEYS.placeholder[provider]}
            saveLabel={KEYS.save}
            busy={busy}
            onSave={(key, empty) =>
              act(() => client.call('image.setKey', { provider, key }).then(empty), KEYS.saved)
            }
            clear={
              set
                ? {
                    label: KEYS.clear,
                    // The field is emptied only after the key was cleared.
                    run: (empty) =>
                      act(() => client.call('image.clearKey', { provider }).then(empty), KEYS.cleared),
                  }
                : undefined
            }
          />
          <Footnote>{KEYS.where[provider]}</Footnote>
        </>
      )}
      {note && <Notice {...note} />}
    </Row>
  )
}
