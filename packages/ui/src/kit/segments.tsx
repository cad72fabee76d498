import { rovingStrip } from './roving-focus'
import { SlideThumb } from './slide-thumb'

type Props<Id> = {
  /** The name of the whole choice for assistive technology. */
  label: string
  options: readonly (readonly [id: Id, name: string])[]
  chosen?: Id
  onChoose: (id: Id) => void
}

/** A few options side by side, with a highlight that slides to the chosen one. */
export const Segments = <Id extends string>({ label, options, chosen, onChoose }: Props<Id>) => (
  <fieldset ref={rovingStrip} aria-label={label} className="relative flex rounded-full bg-muted p-0.5">
    <SlideThumb className="rounded-full bg-selected" />
    {options.map(([id, name]) => (
      <button
        key={id}
        type="button"
        aria-pressed={id === chosen}
        onClick={() => onChoose(id)}
        className="h-7 rounded-full px-3 text-xs font-medium text-muted-foreground aria-pressed:text-foreground"
      >
        {name}
      </button>
    ))}
  </fieldset>
)
