/*
 * Chooses the input fields for a node by its kind and turns what the person enters into changes of
 * the node's parameters. Most cases spread the result of `field`, which ties one parameter key to
 * a label, a value and a callback. The callback wraps the new value with `withParam` and hands it
 * to the owner of the graph; no value is kept here.
 */
import type { FlowGraph, FlowNode } from '@pelmoria/contract'
import { Labelled, Slider, tickClass } from '../../kit'
import { layerPortsOf } from '../touch/node-files'
import { TOUCH } from '../touch/texts'
import { layerPlace, setLayer } from '../touch/touch-edit'
import { NumberField, ParamField, TextBox, TextField } from './fields'
import { NODE_COPY, paramLabel } from './texts'

/**
 * A function rather than a finished node, so that it works on the node as it is when the change is
 * applied. It returns a new node and leaves the old one as it was.
 */
export type Change = (node: FlowNode) => FlowNode

interface Props {
  node: FlowNode
  graph: FlowGraph
  onChange: (change: Change) => void
}

/** Sets a parameter of the node. An empty value removes it. */
export const withParam =
  (key: string, value: unknown): Change =>
  (node) => {
    // Copies all parameters but this one. With `{ text: 'a', name: 'b' }`, setting "name" to an
    // empty text leaves `{ text: 'a' }`. Zero and false are not empty and stay stored.
    const { [key]: _, ...others } = node.params
    return {
      ...node,
      params: value === undefined || value === '' ? others : { ...node.params, [key]: value },
    }
  }

const MAX_SIDE = 8192
/**
 * The default is only what the select shows while the parameter is missing; it is not written to
 * the node until the person chooses.
 */
const FITS = { type: 'enum', values: ['fit', 'fill', 'stretch'], default: 'fit' } as const
const ALIGNS = { type: 'enum', values: ['left', 'center', 'right'], default: 'center' } as const
const SHAPES = 'shapes'
const SOURCES = {
  type: 'enum',
  values: [SHAPES, 'background', 'subject', 'color', 'alpha'],
  default: SHAPES,
} as const

const THREE_COLUMNS = 'grid grid-cols-3 gap-2'

/** The fields for nodes that call no model. Some kinds have none. */
export const NodeFields = ({ node, graph, onChange }: Props) => {
  // The label can be replaced, since the same key can mean something else in another kind of node.
  const field = (key: string, label = paramLabel(key)) => ({
    label,
    value: node.params[key],
    // Takes an unknown value so that text, number and select fields can all use the same object.
    onChange: (value: unknown) => onChange(withParam(key, value)),
  })
  switch (node.kind) {
    case 'prompt':
      return <TextBox {...field('text')} />
    case 'input':
    case 'video_input':
    case 'audio_input':
      return <TextField {...field('path')} />
    case 'output':
      return (
        <div className="grid grid-cols-2 gap-2">
          <TextField {...field('name')} />
          <TextField {...field('doc')} />
        </div>
      )
    case 'video_output':
      return <TextField {...field('name')} />
    case 'crop':
      return <TextField {...field('aspect')} />
    case 'resize':
      return (
        <div className={THREE_COLUMNS}>
          <NumberField {...field('width')} min={1} max={MAX_SIDE} />
          <NumberField {...field('height')} min={1} max={MAX_SIDE} />
          <ParamField {...field('mode')} spec={FITS} />
        </div>
      )
    case 'trim':
      return (
        <div className={THREE_COLUMNS}>
          {['start', 'end', 'seconds'].map((key) => (
            <NumberField key={key} {...field(key)} min={0} step={0.1} />
          ))}
        </div>
      )
    case 'blender_image':
    case 'blender_video':
      return (
        <>
          <TextField {...field('template')} />
          <TextBox {...field('script')} />
        </>
      )
    // Unticking the box passes undefined instead of false, so the parameter is removed and not
    // stored as false.
    case 'text':
      return (
        <>
          <TextBox {...field('text', NODE_COPY.letters)} />
          <div className={THREE_COLUMNS}>
            <ColorField {...field('color', TOUCH.color)} />
            <ParamField {...field('align')} spec={ALIGNS} />
            <label className="flex h-8 items-center gap-2 self-end text-sm">
              <input
                type="checkbox"
                checked={node.params.bold === true}
                onChange={({ target }) => onChange(withParam('bold', target.checked || undefined))}
                className={tickClass()}
              />
              {TOUCH.bold}
            </label>
          </div>
        </>
      )
    // One slider for each layer port. Opacity belongs to a layer, not to a parameter key of its
    // own, so `setLayer` replaces `withParam` here. It reads `now.params`, not the rendered node,
    // to keep other edits. A layer without an opacity shows as 1.
    case 'composite':
      return layerPortsOf(graph, node).map((port) => (
        <Slider
          key={port}
          min={0}
          max={1}
          step={0.05}
          value={layerPlace(node.params, port).opacity ?? 1}
          onChange={(opacity) =>
            onChange((now) => ({ ...now, params: setLayer(now.params, port, { opacity }) }))
          }
        >
          {TOUCH.opacity(port)}
        </Slider>
      ))
    // The `onChange` after the spread replaces the one from `field`. Choosing "shapes" removes the
    // parameter, because a missing source already means shapes, here and in `summaryOf`.
    case 'mask':
      return (
        <ParamField
          {...field('source', TOUCH.source)}
          onChange={(value) => onChange(withParam('source', value === SHAPES ? undefined : value))}
          spec={SOURCES}
        />
      )
    // For a kind without fields the inspector can still show the parameters as JSON.
    default:
      return null
  }
}

interface ColorProps {
  label: string
  /**
   * "#11223380" is shown as "#112233"; a value that does not start with six hex digits, such as a
   * missing one, is shown as white.
   */
  value: unknown
  onChange: (value: string) => void
}

/** The browser's colour picker has no transparency, so it shows only the first six digits. */
const ColorField = ({ label, value, onChange }: ColorProps) => (
  <Labelled label={label}>
    <input
      type="color"
      value={/^#[\da-f]{6}/i.exec(String(value))?.[0] ?? '#ffffff'}
      onChange={({ target }) => onChange(target.value)}
      className="h-8 w-full rounded-lg border bg-background p-1 [&::-webkit-color-swatch]:rounded-[4px] [&::-webkit-color-swatch]:border-border [&::-webkit-color-swatch-wrapper]:p-0"
    />
  </Labelled>
)
