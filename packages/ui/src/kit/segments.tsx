import type { AriaAttributes } from 'react'
import { rovingStrip } from './roving-focus'
import { SlideThumb } from './slide-thumb'

type Props<Id> = {
  /** Accessible name of the group. */
  label: string
  /** `more` holds further props for the option's button, such as a `tooltip` or a shortcut. */
  options: readonly (readonly [id: Id, name: string, more?: AriaAttributes & { disabled?: boolean }])[]
  chosen?: Id
  onChoose: (id: Id) => void
}

/** A few options side by side, with a highlight that slides to the chosen one. */
export const Segments = <Id extends string>({ label, options, chosen, onChoose }: Props<Id>) => (
  <fieldset ref={rovingStrip} aria-label={label} className="relative flex rounded-full bg-muted p-0.5">
    <SlideThumb className="rounded-full bg-selected" />
    {options.map(([id, name, more]) => (
      <button
        key={id}
        type="button"
        {...more}
        aria-pressed={id === chosen}
        onClick={() => onChoose(id)}
        className="h-7 rounded-full px-3 text-xs font-medium text-muted-foreground disabled:opacity-50 aria-pressed:text-foreground"
      >
        {name}
      </button>
    ))}
  </fieldset>
)
