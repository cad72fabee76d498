/*
 * Lists the installed skills and the bundled ones, for reading only. `useSkills` delivers both
 * lists together with a status, which selects the message to show and whether the header offers a
 * reload. Both lists are drawn by `SkillRows`.
 */
import type { Skill } from '@pelmoria/contract'
import { Badge, Button, LoadingState, Notice, SkillIcon, tooltip } from '../../kit'
import { useSkills } from '../../skills/use-skills'
import { Footnote, Group, NoRows, Row, Rows, Section } from '../parts'
import type { SectionProps, SettingsSection } from '../settings-section'
import { SKILLS_COPY as COPY } from './texts'

/** The skills that the person installed and those that come with the application, for reference. */
const SkillsSection = ({ client }: SectionProps) => {
  // `dir` is shown as a footnote if it is set, whatever the status.
  const { status, dir, skills, bundled, reload } = useSkills(client)
  // With the status `old` this is `false`, so the header has no button. While loading or after a
  // failure the button stays, but the count waits for `ok` and at least one skill.
  const action = status !== 'old' && (
    <div className="flex flex-1 items-center">
      {status === 'ok' && skills.length > 0 && <Badge tone="quiet">{COPY.count(skills.length)}</Badge>}
      <Button size="sm" className="ml-auto" onClick={() => reload()}>
        {COPY.reload}
      </Button>
    </div>
  )
  // The messages depend on the status and exclude each other. The lists depend only on their
  // length, so skills that the hook still returns stay visible beside a loading or failure
  // message.
  return (
    <Section id={skillsSection.id} title={COPY.title} lead={COPY.lead} action={action}>
      {status === 'loading' && <LoadingState>{COPY.loading}</LoadingState>}
      {status === 'old' && <NoRows>{COPY.oldPc}</NoRows>}
      {status === 'failed' && <Notice tone="failed">{COPY.failed}</Notice>}
      {status === 'ok' && skills.length === 0 && <NoRows>{COPY.empty}</NoRows>}
      {skills.length > 0 && (
        <Group title={COPY.mine}>
          <SkillRows label={COPY.mine} skills={skills} />
        </Group>
      )}
      {dir && (
        <Footnote>
          <code className="break-all">{dir}</code>
        </Footnote>
      )}
      {bundled.length > 0 && (
        <Group title={`${COPY.bundled} · ${COPY.count(bundled.length)}`} lead={COPY.bundledLead}>
          <SkillRows label={COPY.bundled} skills={bundled} />
        </Group>
      )}
    </Section>
  )
}

/**
 * The name is the React key, so it must be unique within one list. A skill that isn't
 * `userInvocable` gets a badge. An empty description is replaced by a fixed text and passes
 * undefined to `tooltip`.
 */
const SkillRows = ({ label, skills }: { label: string; skills: readonly Skill[] }) => (
  <Rows aria-label={label}>
    {skills.map(({ name, description, userInvocable }) => (
      <Row
        key={name}
        name={
          <>
            <code className="font-semibold">/{name}</code>
            {!userInvocable && <Badge tone="quiet">{COPY.menuOnly}</Badge>}
          </>
        }
        note={
          <p className="line-clamp-2" {...tooltip(description || undefined)}>
            {description || COPY.noDescription}
          </p>
        }
      />
    ))}
  </Rows>
)

/**
 * Without `isShown` the card also appears where there is no `shell`.
 */
export const skillsSection: SettingsSection = {
  id: 'skills',
  link: { label: COPY.title, icon: SkillIcon },
  body: SkillsSection,
}
