/*
 * Handles the cloud sign-in of this PC, its name, its role as the main PC and its use from other
 * devices. `useAccount` supplies the state and a `run` function that the parts share. Each part
 * passes its engine call to `run` together with a label, and while `busy` is set the controls that
 * start an action are disabled, so the actions here do not overlap.
 */
import type { EngineClient } from '@pelmoria/contract'
import { type FormEvent, useState } from 'react'
import { Button, Confirm, fieldClass, MonitorIcon, Notice, type Question, type Tone } from '../../kit'
import { UI } from '../../texts'
import { Footnote, Group, NoRows, Row, Rows, Section, SwitchRow } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { REMOTE_COPY } from './texts'
import { type Account, useAccount } from './use-account'

type Props = Account & { client: EngineClient }

/** The cloud account, and the use of this PC from other devices. */
const RemoteSection = ({ client }: SectionProps) => {
  const account = { ...useAccount(client), client }
  const { auth, me, failure } = account
  // Without a configured cloud, `isMain` is missing and `relayHostId` is null.
  const noCloud = me !== undefined && me.isMain === undefined && me.relayHostId === null
  // Until `me` arrives, `noCloud` is false and the normal parts are drawn. The name needs a
  // signed-in account and the main PC also a `pcId`, while `RemoteAccess` is shown to signed-out
  // users too, with its switch disabled.
  return (
    <Section id={remoteSection.id} title={REMOTE_COPY.accountTitle} lead={REMOTE_COPY.accountLead}>
      {noCloud ? (
        <NoRows>{UI.noCloud}</NoRows>
      ) : (
        <>
          <SignIn {...account} />
          {auth?.signedIn && <PcName {...account} />}
          {auth?.signedIn && me?.pcId && <MainPc {...account} />}
          <RemoteAccess {...account} />
        </>
      )}
      {failure && <Notice {...failure} />}
    </Section>
  )
}

/**
 * As long as `auth` is unknown the signed-out branch is drawn, but with its button disabled.
 * `busy` holds the label of the running action, so the hint to finish signing in appears for
 * 'signIn' alone.
 */
const SignIn = ({ client, auth, busy, run }: Props) =>
  auth?.signedIn ? (
    <Rows>
      <Row
        name={REMOTE_COPY.signedInAs(auth.email)}
        actions={
          <Button disabled={!!busy} onClick={() => run('signOut', () => client.call('auth.signOut', {}))}>
            {REMOTE_COPY.signOut}
          </Button>
        }
      />
    </Rows>
  ) : (
    <div className="flex flex-wrap items-center gap-3">
      <Button disabled={!!busy || !auth} onClick={() => run('signIn', () => client.call('auth.signIn', {}))}>
        {REMOTE_COPY.signIn}
      </Button>
      {busy === 'signIn' && <Notice tone="waiting">{REMOTE_COPY.signingIn}</Notice>}
    </div>
  )

const PcName = ({ client, me, busy, run }: Props) => {
  const stored = me?.name ?? ''
  // The typed name, shown while the stored name is one of `basedOn`: the one at the time of typing, and those saved
  // since. A rename elsewhere replaces it.
  const [typed, setTyped] = useState<{ text: string; basedOn: readonly string[] }>()
  // The "saved" notice also needs `canSave` to be false, so it gives way once the field holds
  // another name that can be saved.
  const [saved, setSaved] = useState(false)
  // With "Desk" stored, typing "Lab" gives a draft based on ["Desk"], and saving adds "Lab" to
  // that list. The draft therefore stays in the field both before and after the stored name
  // changes to "Lab". If the PC is then renamed to "Den" elsewhere, the list does not contain it
  // and the field shows "Den".
  const draft = typed?.basedOn.includes(stored) ? typed.text : stored
  const name = draft.trim()
  // Works on the trimmed name, so blanks alone cannot be saved, and adding a space to the stored
  // name does not count as a change.
  const canSave = !busy && name !== '' && name !== stored

  const save = (event: FormEvent) => {
    event.preventDefault()
    // The submit handler checks again, so the rule does not rest on the disabled button alone.
    if (!canSave) return
    setSaved(false)
    void run('rename', async () => {
      // If this call fails, the lines below do not run: the typed text stays, and no success is
      // shown.
      await client.call('pcs.rename', { name })
      // Uses the current state and not `typed` from the time of the click, so text entered during
      // the call is kept.
      setTyped((now) => now && { ...now, basedOn: [...now.basedOn, name] })
      setSaved(true)
    })
  }
  return (
    <Group title={REMOTE_COPY.nameTitle} lead={REMOTE_COPY.nameLead}>
      <form onSubmit={save} className="flex flex-wrap items-center gap-2">
        <input
          aria-label={REMOTE_COPY.nameTitle}
          value={draft}
          maxLength={64}
          onChange={({ target }) => {
            // Each edit starts the list again from the name stored at that moment, so names from
            // earlier saves do not pile up.
            setTyped({ text: target.value, basedOn: [stored] })
            setSaved(false)
          }}
          className={fieldClass('max-w-72 flex-1 basis-40')}
        />
        <Button type="submit" disabled={!canSave}>
          {REMOTE_COPY.nameSave}
        </Button>
        {saved && !canSave && <Notice tone="done">{REMOTE_COPY.nameSaved}</Notice>}
      </form>
    </Group>
  )
}

/**
 * Sends no id with the call. Once `me.isMain` is true, a notice takes the place of the button.
 */
const MainPc = ({ client, me, busy, run }: Props) => (
  <Group title={REMOTE_COPY.mainTitle} lead={REMOTE_COPY.mainLead}>
    {me?.isMain ? (
      <Notice tone="done">{REMOTE_COPY.isMain}</Notice>
    ) : (
      <Button
        disabled={!!busy}
        onClick={() => run('setMain', () => client.call('pcs.setMain', {}))}
        className="self-start"
      >
        {REMOTE_COPY.makeMain}
      </Button>
    )}
  </Group>
)

/**
 * There is no entry for 'off', because `RemoteAccess` shows no notice in that state. Its check for
 * 'off' also narrows `relay` to the keys of this table, which `satisfies` keeps exact.
 */
const RELAY_TONES = { connecting: 'waiting', online: 'done', error: 'failed' } satisfies Record<string, Tone>

const RemoteAccess = ({ client, auth, remote, busy, run }: Props) => {
  const [question, setQuestion] = useState<Question>()
  // Before `remote` arrives, the defaults draw the access as off and without devices, so no
  // separate loading state is needed.
  const { enabled = false, relay = 'off', devices = [], pairAgain } = remote ?? {}
  // The hint to sign in compares with false on purpose: an `auth` that is still undefined disables
  // the switch but does not show the hint.
  return (
    <Group title={REMOTE_COPY.remoteTitle} lead={REMOTE_COPY.remoteLead}>
      <Rows>
        <SwitchRow
          name={REMOTE_COPY.remoteTitle}
          label={enabled ? REMOTE_COPY.on : REMOTE_COPY.off}
          on={enabled}
          disabled={!auth?.signedIn || !!busy}
          onChange={(on) => run('setEnabled', () => client.call('remote.setEnabled', { enabled: on }))}
        />
      </Rows>
      {auth?.signedIn === false && <Footnote>{REMOTE_COPY.needsSignIn}</Footnote>}
      {enabled && relay !== 'off' && <Notice tone={RELAY_TONES[relay]}>{REMOTE_COPY.relay[relay]}</Notice>}
      {pairAgain && <Footnote>{REMOTE_COPY.pairAgain}</Footnote>}
      {devices.length > 0 && (
        <>
          <p className="mt-2 text-sm font-medium">{REMOTE_COPY.devices(devices.length)}</p>
          <Rows>
            {devices.map(({ id, label, connected }) => (
              <Row
                key={id}
                name={label}
                note={connected && <span className="text-success">{REMOTE_COPY.connected}</span>}
                actions={
                  <Button
                    aria-label={`${label} ${REMOTE_COPY.revoke}`}
                    disabled={!!busy}
                    onClick={() =>
                      setQuestion({
                        text: REMOTE_COPY.revokeConfirm(label),
                        answer: REMOTE_COPY.revoke,
                        // Runs only after the confirmation. Pressing the button merely stores the
                        // question, together with the `id` of the device in that row.
                        run: () => run('revoke', () => client.call('remote.revoke', { id })),
                      })
                    }
                  >
                    {REMOTE_COPY.revoke}
                  </Button>
                }
              />
            ))}
          </Rows>
        </>
      )}
      {question && <Confirm question={question} onClose={() => setQuestion(undefined)} />}
    </Group>
  )
}

export const remoteSection: SettingsSection = {
  id: 'remote',
  link: { label: REMOTE_COPY.link, icon: MonitorIcon },
  body: RemoteSection,
}
