/*
 * Draws one row per outside program, each with a status line, and offers an action only where the
 * current state allows one. The rows keep no state: they read `status` and call the functions of
 * the shared `harness`, whose `busy` value disables the buttons and forms here while an action
 * runs. Installing goes through the consent prompt of the section, while signing in and storing
 * keys start directly. The Codex and Gemini chat actions also need `atPc`.
 */
import type { HarnessStatus } from '@pelmoria/contract'
import { Button } from '../../kit'
import { Row, Rows } from '../parts'
import { KeyForm } from './key-form'
import { codexLine, geminiApiLine, geminiChatLine, graphifyLine, uvLine } from './status-lines'
import { HARNESS_COPY as COPY } from './texts'
import type { Harness } from './use-harness'

type Props = {
  status: HarnessStatus
  harness: Harness
  /** Whether this is the PC's own window. Signing in needs that PC's browser and vault. */
  atPc: boolean
}

/** The outside programs that agents use. */
export const ToolList = (props: Props) => (
  <Rows>
    <Uv {...props} />
    <Graphify {...props} />
    <Codex {...props} />
    <GeminiChat {...props} />
    <GeminiApi {...props} />
  </Rows>
)

const WithLink = ({ text }: { text: string }) => {
  // The capturing group makes `split` keep the address, giving the text before it, the address and
  // the text after it. Without an address the whole text lands in `before` and the other two are
  // undefined, so no link is drawn. A text may hold one address only, because parts after the
  // third are not rendered.
  const [before, address, after] = text.split(/(https:\/\/\S+)/)
  return (
    <>
      {before}
      {address && (
        <a
          href={address}
          target="_blank"
          rel="noreferrer"
          className="text-accent-text underline underline-offset-2"
        >
          {address}
        </a>
      )}
      {after}
    </>
  )
}

/** Asks for consent to install graphify, and uv first if it is missing. */
const InstallButton = ({ harness: { busy, setConsent } }: Props) => (
  <Button
    disabled={!!busy}
    loading={busy === 'graphify' && COPY.install}
    onClick={() => setConsent('graphify')}
  >
    {COPY.install}
  </Button>
)

/**
 * The button here asks for the same "graphify" consent as the one in the next row.
 */
const Uv = (props: Props) => (
  <Row
    name="uv"
    note={<WithLink text={uvLine(props.status)} />}
    actions={!props.status.uv.installed && <InstallButton {...props} />}
  />
)

const Graphify = (props: Props) => {
  const { uv, graphify } = props.status
  // An installed version other than the pinned one is not current, so the install button comes
  // back and serves as an update. While uv is missing, the button sits in the uv row instead, so
  // the two rows do not show it together.
  const isCurrent = graphify.installed && graphify.version === graphify.pinned
  return (
    <Row
      name="graphify"
      note={graphifyLine(props.status)}
      actions={uv.installed && !isCurrent && <InstallButton {...props} />}
    />
  )
}

const Codex = ({ status, harness: { provider, busy, loginCodex }, atPc }: Props) => {
  const codex = provider('codex')
  // An "unknown" state offers the sign-in as well as "login". Until the providers have answered,
  // `codex` is undefined and the button stays hidden.
  const signedOut = status.codex.installed && (codex?.state === 'login' || codex?.state === 'unknown')
  const button = (
    <Button disabled={!!busy} loading={busy === 'codex' && COPY.codexLogin} onClick={loginCodex}>
      {COPY.codexLogin}
    </Button>
  )
  return <Row name="Codex" note={codexLine(status, codex)} actions={atPc && signedOut && button} />
}

const GeminiChat = ({ harness: { provider, busy, needsChatKey, geminiChatKey }, atPc }: Props) => {
  const gemini = provider('gemini')
  // `provider` gives undefined before the answer, after a failed request, or when Gemini is not in
  // the list. The row is left out in these cases.
  if (!gemini) return null
  // With `apiKey` neither "on" nor "available", the row shows its status line without a button or
  // a form.
  const on = gemini.apiKey === 'on'
  const available = gemini.apiKey === 'available'
  // Turning the key on first tries without sending one. If the answer says that a key is needed,
  // `needsChatKey` becomes true and the form below opens; turning it off signs out.
  const button = (
    <Button disabled={!!busy} onClick={() => geminiChatKey(!on)}>
      {on ? COPY.geminiStopKey : COPY.geminiUseKey}
    </Button>
  )
  return (
    <Row
      name={COPY.geminiChat}
      note={geminiChatLine(gemini)}
      actions={atPc && (on || (available && gemini.state === 'login')) && button}
    >
      {atPc && available && needsChatKey && (
        <KeyForm
          label={COPY.geminiChatField}
          placeholder={COPY.geminiChatPlaceholder}
          saveLabel={COPY.geminiChatSave}
          busy={!!busy}
          onSave={(key) => geminiChatKey(true, key)}
        />
      )}
    </Row>
  )
}

const GeminiApi = ({ status, harness: { busy, setApiKey } }: Props) => {
  // The form needs an installed tool and an editable key that does not come from the environment.
  // Saving sends the trimmed key, clearing sends null, and `setApiKey` empties the field only
  // after a successful answer, so a failed save keeps what was typed.
  const { installed, keyEditable, keyFromEnv, keySet } = status.gemini
  return (
    <Row name="Gemini API" note={<WithLink text={geminiApiLine(status)} />}>
      {installed && keyEditable && !keyFromEnv && (
        <KeyForm
          label={COPY.geminiField}
          placeholder={COPY.geminiPlaceholder}
          saveLabel={COPY.geminiSave}
          busy={!!busy}
          onSave={(key, emptyField) => setApiKey(key.trim(), emptyField)}
          clear={
            keySet ? { label: COPY.geminiClear, run: (emptyField) => setApiKey(null, emptyField) } : undefined
          }
        />
      )}
    </Row>
  )
}
