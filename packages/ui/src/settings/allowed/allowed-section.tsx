/*
 * Lets the person choose how much agents may do unasked, and take back commands that were allowed
 * for good. One answer from approval.rules feeds the mode choice, the row for project managers and
 * the list of rules. A new mode goes through change together with the call that stores it, while
 * forgetting a rule calls the engine and then reloads.
 */
import type { ApprovalMode } from '@pelmoria/contract'
import { useAnswer } from '../../client/use-answer'
import { Button, rovingList, ShieldIcon } from '../../kit'
import { Footnote, Group, NoRows, Row, Rows, Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { useSetting } from '../use-setting'
import { ModeChoice } from './mode-choice'
import { ALLOWED_COPY } from './texts'

/** How much agents may do without asking, and the commands that are always allowed. */
const AllowedSection = ({ client }: SectionProps) => {
  // A decision on an approval card can add an always allowed command, so that event refreshes the
  // rules.
  const { answer, reload } = useAnswer(
    client,
    'approval.rules',
    {},
    ({ type }) => type === 'approval.decided',
  )
  const { shown, change } = useSetting(answer, reload)

  // Older engines have only the switch `auto`.
  const mode = shown && (shown.mode ?? (shown.auto ? 'auto' : 'ask'))
  // Any choice also sets managersAsk to false, so the managers follow the chosen mode from then
  // on. If approval.setMode fails, for whatever reason, the choice is sent as the older switch:
  // "ask" becomes auto: false, while "auto" and "all" both become auto: true.
  const choose = (mode: ApprovalMode) =>
    change({ mode, managersAsk: false }, () =>
      client
        .call('approval.setMode', { mode })
        .catch(() => client.call('approval.setAuto', { auto: mode !== 'ask' })),
    )
  // Reloads after success and failure alike, so a rule that could not be removed is still listed.
  const forget = (rule: string) => client.call('approval.forget', { rule }).then(reload, reload)

  return (
    <Section id={allowedSection.id} title={ALLOWED_COPY.section}>
      <div className="flex flex-col gap-2">
        <ModeChoice chosen={mode} onChoose={choose} />
        {shown && <Managers ask={shown.managersAsk} onAllow={() => choose('all')} />}
        <Footnote>{ALLOWED_COPY.room}</Footnote>
      </div>
      <Group title={ALLOWED_COPY.title} lead={ALLOWED_COPY.lead}>
        {shown && <Rules rules={shown.rules} onForget={forget} />}
      </Group>
    </Section>
  )
}

/**
 * Lets the person allow the project managers everything too. Choosing the mode "all" would do the same, but as the
 * default it is usually selected already.
 */
const Managers = ({ ask, onAllow }: { ask: boolean; onAllow: () => void }) => (
  <Rows>
    <Row
      name={ALLOWED_COPY.managers}
      note={ask ? ALLOWED_COPY.managersAsk : ALLOWED_COPY.managersFollow}
      actions={
        ask && (
          <Button size="sm" onClick={onAllow}>
            {ALLOWED_COPY.allowManagers}
          </Button>
        )
      }
    />
  </Rows>
)

/**
 * The text of a rule serves as its React key and as the argument of approval.forget, so it has to
 * be unique in the list.
 */
const Rules = ({ rules, onForget }: { rules: string[]; onForget: (rule: string) => void }) => {
  if (rules.length === 0) return <NoRows>{ALLOWED_COPY.empty}</NoRows>
  return (
    <Rows ref={rovingList}>
      {rules.map((rule) => (
        <Row
          key={rule}
          className="py-1.5!"
          name={<code className="font-normal">{rule}</code>}
          actions={
            <Button
              variant="ghost"
              size="sm"
              aria-label={ALLOWED_COPY.remove(rule)}
              onClick={() => onForget(rule)}
            >
              {ALLOWED_COPY.forget}
            </Button>
          }
        />
      ))}
    </Rows>
  )
}

/**
 * The id is shared with the rendered section, which reads it from here.
 */
export const allowedSection: SettingsSection = {
  id: 'allowed',
  link: { label: ALLOWED_COPY.section, icon: ShieldIcon },
  body: AllowedSection,
}
