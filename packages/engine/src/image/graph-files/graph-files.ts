import path from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { type FlowGraph, type GraphEntry, parseJson } from '@pelmoria/contract'
import { byName, entryStatus } from '../../core'
import { namesIn, readBytes, replaceVersion } from '../../work-files'
import { graphName } from './graph-name'
import { makeImageDir, ownImageDir } from './image-folder'
import { GRAPH_COPY } from './texts'
import { GRAPH_MAX_BYTES, validateGraph } from './validate-graph'

const MAX_LISTED = 40

/**
 * Reads a graph whose name was checked. Undefined when there is no plain file of that name; an invalid graph comes with
 * its error.
 */
const readGraphFile = (folder: string, name: string): GraphEntry | undefined => {
  const file = path.join(folder, `${name}.json`)
  const found = readBytes(file, GRAPH_MAX_BYTES)
  if (!found) {
    const status = entryStatus(file)
    if (!status?.isFile() || status.size <= GRAPH_MAX_BYTES) return undefined
    return { name, graph: null, error: 'too big', updatedAt: Math.floor(status.mtimeMs) }
  }
  const { updatedAt } = found
  const raw = parseJson(found.bytes.toString())
  const { graph, error } = raw === undefined ? { error: 'not JSON' } : validateGraph(raw)
  return graph ? { name, graph, updatedAt } : { name, graph: null, error, updatedAt }
}

export const readGraph = (cwd: string, rawName: unknown): GraphEntry | undefined => {
  const name = graphName(rawName)
  const folder = ownImageDir(cwd)
  return name && folder ? readGraphFile(folder, name) : undefined
}

/**
 * The graphs sorted by name, including broken ones. If there are too many for one reply, only the newest. Yields to
 * other work between two files.
 */
export const listGraphs = async (cwd: string): Promise<GraphEntry[]> => {
  const folder = ownImageDir(cwd)
  if (!folder) return []
  const graphs: GraphEntry[] = []
  for (const name of graphNamesIn(folder)) {
    const graph = readGraphFile(folder, name)
    if (graph) graphs.push(graph)
    await setImmediate()
  }
  return graphs
}

/** The names of the graphs in a folder, in natural order. If there are too many for one reply, only the newest ones. */
const graphNamesIn = (folder: string): string[] => {
  const names = namesIn(folder).flatMap((file) => (/\.json$/i.test(file) ? [file.slice(0, -5)] : []))
  const validNames = new Set(names.filter((name) => graphName(name) === name))
  return [...validNames]
    .sort(byName)
    .map((name) => ({ name, time: entryStatus(path.join(folder, `${name}.json`))?.mtimeMs ?? 0 }))
    .sort((a, b) => b.time - a.time)
    .slice(0, MAX_LISTED)
    .map(({ name }) => name)
    .sort(byName)
}

/**
 * "create" throws if the graph exists, and "replace" if it does not. An object gives a conflict if another version than
 * `base` is stored; without `base`, if any is.
 */
export type SaveMode = 'create' | 'replace' | { base?: number }

/** Writes a graph. On a conflict nothing is written, and the result is the stored graph. */
export const writeGraph = (
  cwd: string,
  rawName: unknown,
  rawGraph: unknown,
  mode: SaveMode,
): { graph: GraphEntry; conflict?: true } => {
  const name = graphName(rawName)
  if (!name) throw new Error(GRAPH_COPY.badName)
  const { graph, error } = validateGraph(rawGraph)
  if (!graph) throw new Error(`invalid graph: ${error}`)
  const folder = makeImageDir(cwd)
  const file = path.join(folder, `${name}.json`)

  const present = readGraphFile(folder, name)
  if (!present && entryStatus(file)) throw new Error(GRAPH_COPY.unreadable)
  if (present && mode === 'create') {
    throw new Error(`a graph named "${name}" already exists — use image_graph_edit, or another name`)
  }
  if (!present && mode === 'replace') throw new Error(`no graph named "${name}" — use image_graph_create`)
  if (present && typeof mode === 'object' && mode.base !== present.updatedAt) {
    return { graph: present, conflict: true }
  }

  // Another process has just written the file: start again with its version.
  if (!replaceVersion(file, fileText(graph), present?.updatedAt)) return writeGraph(cwd, name, graph, mode)
  const written = readGraphFile(folder, name)
  if (!written) throw new Error(GRAPH_COPY.reread)
  return { graph: written }
}

/** Indented JSON, or compact JSON if the file would otherwise exceed the size limit. */
const fileText = (graph: FlowGraph): string => {
  const indented = `${JSON.stringify(graph, null, 2)}\n`
  return Buffer.byteLength(indented) <= GRAPH_MAX_BYTES ? indented : JSON.stringify(graph)
}
