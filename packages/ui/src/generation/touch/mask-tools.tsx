/*
 * Shows the controls for drawing a mask: the choice of tool, the brush width and a button to
 * clear. It keeps no state; the caller holds the tool and width and passes them back after each
 * change.
 */
import { Button, Segments, Slider } from '../../kit'
import { TOUCH } from './texts'

/**
 * The order here is the order of the buttons, and each entry needs a label in `TOUCH.tool`.
 */
export const TOOLS = ['brush', 'erase', 'rect', 'ellipse'] as const
export type Tool = (typeof TOOLS)[number]

/**
 * A fraction like `brush`: 40 pixels on a shorter side of 1000. It has to stay within the slider's
 * 0.005 to 0.2.
 */
export const FIRST_BRUSH = 0.04

interface Props {
  tool: Tool
  onTool: (tool: Tool) => void
  /** As a fraction of the picture's shorter side. */
  brush: number
  onBrush: (width: number) => void
  onClear: () => void
}

export const MaskTools = ({ tool, onTool, brush, onBrush, onClear }: Props) => (
  <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
    <Segments
      label={TOUCH.tools}
      options={TOOLS.map((one) => [one, TOUCH.tool[one]] as const)}
      chosen={tool}
      onChoose={onTool}
    />
    {(tool === 'brush' || tool === 'erase') && (
      <Slider min={0.005} max={0.2} step={0.005} value={brush} onChange={onBrush} className="flex-1">
        {TOUCH.brush}
      </Slider>
    )}
    <Button variant="ghost" size="sm" onClick={onClear} className="ml-auto">
      {TOUCH.clear}
    </Button>
  </div>
)
