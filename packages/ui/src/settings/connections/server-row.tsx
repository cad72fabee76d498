/*
 * Draws one tool server as a row with its abilities, a badge for its status and, if it needs a
 * login, a way to sign in. The words come from abilities, which puts the sending ones first, so
 * shortening the list drops those last. Where the caller passes onLogin there is a button with its
 * own progress and error; otherwise a notice tells the person where to reconnect.
 */
import { Badge, Button, Notice, type Tone } from '../../kit'
import { Footnote, Row } from '../parts'
import { useAction } from '../use-action'
import { abilities, type ServerStatus } from './abilities'
import { CONNECTIONS_UI } from './texts'

const WORDS_SHOWN = 6

/**
 * Statuses not named here, "disabled" among them, get the failed tone.
 */
const toneOf = (status: string): Tone =>
  status === 'connected' ? 'done' : status === 'needs-auth' || status === 'pending' ? 'waiting' : 'failed'

type Props = {
  server: ServerStatus
  label: string
  note?: string
  /** Absent if it is not possible to sign in to the server from here. */
  onLogin?: () => Promise<undefined>
}

export const ServerRow = ({ server, label, note, onLogin }: Props) => {
  const { words } = abilities(server)
  // slice makes a copy, so the push below does not touch the words. Nine words give six and a
  // remark about 3 more; exactly six give no remark.
  const shown = words.slice(0, WORDS_SHOWN)
  if (words.length > WORDS_SHOWN) shown.push(CONNECTIONS_UI.more(words.length - WORDS_SHOWN))
  // A status without a translation is shown as the server reports it.
  return (
    <Row
      name={label}
      note={shown.join(' · ')}
      actions={
        <Badge tone={toneOf(server.status)}>
          {CONNECTIONS_UI.status.get(server.status) ?? server.status}
        </Badge>
      }
    >
      {server.status === 'needs-auth' &&
        (onLogin ? <SignIn onLogin={onLogin} /> : <Notice tone="waiting">{CONNECTIONS_UI.needsAuth}</Notice>)}
      {note && <Footnote>{note}</Footnote>}
    </Row>
  )
}

/**
 * A component of its own, so that each row keeps its own busy state and message, and the hook runs
 * only where a login is possible. useAction gets no reload here, because onLogin already does it.
 */
const SignIn = ({ onLogin }: Required<Pick<Props, 'onLogin'>>) => {
  const { busy, note, run } = useAction()
  return (
    <>
      <div className="flex flex-wrap items-center gap-x-3 gap-y-1">
        <Button
          size="sm"
          loading={busy && CONNECTIONS_UI.loggingIn}
          onClick={() => run('login', onLogin, CONNECTIONS_UI.loginFailed)}
        >
          {CONNECTIONS_UI.login}
        </Button>
        <Footnote>{CONNECTIONS_UI.ownNeedsAuth}</Footnote>
      </div>
      {note && <Notice {...note} />}
    </>
  )
}
