/*
 * Offers the actions that fit the phase in `status`: install, remove and recheck when idle, stop
 * while installing, and a plain loading text while uninstalling. Installing and removing first ask
 * for consent, and only the agreement calls the engine. Progress is not tracked here: the step,
 * the log and the error are drawn from `status` in whatever phase it is.
 */
import type { EngineClient, LocalImageStatus } from '@pelmoria/contract'
import { useState } from 'react'
import { Button, InlineConfirm, LoadingState, Notice, ScrollArea } from '../../kit'
import { sizeText } from './bytes'
import { LOCAL_COPY } from './texts'
import { useAct } from './use-act'

/**
 * Also the props of `HubToken`, so the section can hand one object to both.
 */
export type LocalPart = {
  client: EngineClient
  status: LocalImageStatus
  /** Asks for the status again. */
  reload: () => Promise<void>
}

/** Installs and removes the program that draws pictures on this PC, and shows the progress. */
export const LocalInstall = ({ client, status, reload }: LocalPart) => {
  // Without `uv` the install button is disabled. `installed` only changes its label, while
  // `removable` alone decides on the uninstall button.
  const { installed, removable, phase, uv, step, log, error } = status
  // One state for both questions, so at most one is open. It is drawn only in the idle phase.
  const [question, setQuestion] = useState<'install' | 'uninstall'>()
  const { note, act } = useAct(reload)
  const [checking, setChecking] = useState(false)
  // The engine is told to refresh first and the status is read after it, so that the reload comes
  // upon the refreshed state. The button counts as loading until both are over.
  const recheck = async () => {
    setChecking(true)
    // If this call fails, so does the reload, and the section disappears.
    await client.call('image.local.status', { refresh: true }).catch(() => {})
    await reload()
    setChecking(false)
  }
  // Returns a handler, so that naming the method while drawing does not start it.
  const closeAndRun = (method: 'image.local.install' | 'image.local.uninstall') => () => {
    // The question must be closed here: it is merely hidden while the phase is 'installing', and
    // would be open again once the phase is back to 'idle'.
    setQuestion(undefined)
    act(() => client.call(method, {}))
  }
  const close = () => setQuestion(undefined)

  return (
    <>
      {phase === 'idle' && (
        <div className="flex flex-wrap gap-2">
          <Button disabled={!uv} onClick={() => setQuestion('install')}>
            {installed ? LOCAL_COPY.reinstall : LOCAL_COPY.install}
          </Button>
          {removable && (
            <Button className="text-danger" onClick={() => setQuestion('uninstall')}>
              {LOCAL_COPY.uninstall}
            </Button>
          )}
          <Button variant="ghost" loading={checking && LOCAL_COPY.recheck} onClick={recheck}>
            {LOCAL_COPY.recheck}
          </Button>
        </div>
      )}
      {phase === 'installing' && (
        <Button className="self-start" onClick={() => act(() => client.call('image.local.cancel', {}))}>
          {LOCAL_COPY.stop}
        </Button>
      )}
      {phase === 'uninstalling' && (
        <LoadingState className="self-start">{LOCAL_COPY.uninstalling}</LoadingState>
      )}
      {phase === 'idle' && question === 'install' && (
        <InlineConfirm
          label={LOCAL_COPY.consentTitle}
          confirmLabel={LOCAL_COPY.agree}
          onAgree={closeAndRun('image.local.install')}
          onCancel={close}
        >
          {LOCAL_COPY.consent(sizeText(status.envBytes), status.root)}
        </InlineConfirm>
      )}
      {phase === 'idle' && question === 'uninstall' && (
        <InlineConfirm
          label={LOCAL_COPY.uninstallTitle}
          confirmLabel={LOCAL_COPY.uninstallAgree}
          variant="danger"
          onAgree={closeAndRun('image.local.uninstall')}
          onCancel={close}
        >
          {LOCAL_COPY.uninstallConsent}
        </InlineConfirm>
      )}
      {(step || log.length > 0) && (
        <div className="flex flex-col gap-2 rounded-xl bg-muted px-4 py-3 text-xs">
          {step && <p className="font-medium">{step}</p>}
          {log.length > 0 && (
            // The reversed column stays scrolled to its end, where the newest lines are.
            <ScrollArea label={LOCAL_COPY.log} className="flex max-h-40 flex-col-reverse">
              <pre className="font-mono whitespace-pre-wrap text-muted-foreground wrap-anywhere">
                {log.join('\n')}
              </pre>
            </ScrollArea>
          )}
        </div>
      )}
      {error && <Notice tone="failed">{error}</Notice>}
      {note && <Notice {...note} />}
    </>
  )
}
