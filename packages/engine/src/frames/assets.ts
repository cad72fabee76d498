/*
 * Lists the pictures of a design's assets folder and stores uploads in it. An upload passes
 * through decoding, a check of its bytes and the creation of the folder, then goes to a temporary
 * file that is moved to the first free name. Because the checks come first, refused data leaves
 * nothing on disk. Both directions give up when a link lies on the way to the folder.
 */
import { randomBytes } from 'node:crypto'
import { mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { ASSETS_DIR, type DesignAsset, MAX_ASSET_BYTES } from '@pelmoria/contract'
import { errCode, linkOnTheWay } from '../core'
import { sortedNames } from './frame-file'
import { placeFile } from './move-files'
import { srcOf } from './picture-path'
import { dataUrlOf, fileSize } from './pictures'
import { ASSET_COPY } from './texts'
import { cleanAssetName, pictureKind } from './upload-checks'

const MAX_ASSETS = 200
const MAX_PREVIEW_BYTES = 512 * 1024
/**
 * Shared by all previews of one listing and counted in file bytes, not in the longer base64 text.
 */
const MAX_PREVIEWS_BYTES = 16 * 1024 * 1024
const MAX_UPLOAD_NAME = 1000
/**
 * Base64 writes 3 bytes as 4 characters, so 10 bytes need 16 characters and would be allowed 20
 * here. This bounds the work before decoding; the exact limit is checked on the decoded bytes.
 */
const MAX_UPLOAD_LENGTH = Math.ceil(MAX_ASSET_BYTES / 3) * 4 + 4

const srcFor = (name: string): string => `${ASSETS_DIR}/${name}`

/** The pictures in the assets folder of `root`, a folder of the project `cwd`. */
export const listAssets = (cwd: string, root: string): DesignAsset[] => {
  const dir = path.join(root, ASSETS_DIR)
  if (linkOnTheWay(cwd, dir)) return []
  const names = sortedNames(dir).filter((name) => srcOf(srcFor(name)))
  let previewRoom = MAX_PREVIEWS_BYTES
  // The cut comes before the files are looked at, so entries dropped below are not replaced by
  // later names.
  return names.slice(0, MAX_ASSETS).flatMap((name): DesignAsset[] => {
    const file = path.join(dir, name)
    const bytes = fileSize(file)
    if (bytes === null) return []
    const asset = { src: srcFor(name), name, bytes }
    // A picture without room is still listed, and it uses up nothing, so a smaller one after it
    // can have a preview.
    if (bytes > Math.min(MAX_PREVIEW_BYTES, previewRoom)) return [{ ...asset, preview: null }]
    const preview = dataUrlOf(file)
    if (preview === null) return []
    previewRoom -= bytes
    return [{ ...asset, preview }]
  })
}

const decodeUpload = (data: string): Buffer => {
  if (data.length > MAX_UPLOAD_LENGTH) throw new Error(ASSET_COPY.assetTooBig)
  // `Buffer.from` skips characters that are not base64 instead of failing, so a line break or a
  // data URL prefix has to be caught here. Empty data passes and is left to the check of the
  // picture kind.
  if (!/^[A-Za-z0-9+/]*={0,2}$/.test(data)) throw new Error(ASSET_COPY.assetBad)
  const bytes = Buffer.from(data, 'base64')
  if (bytes.length > MAX_ASSET_BYTES) throw new Error(ASSET_COPY.assetTooBig)
  return bytes
}

/** Creates the folder if needed. Returns whether `dir` is a folder without a link in its path. */
const makeFolder = (cwd: string, dir: string, withParents: boolean): boolean => {
  if (linkOnTheWay(cwd, dir)) return false
  try {
    // Without `recursive` a missing parent makes `mkdirSync` throw, which is how `makeRoot =
    // false` refuses a missing root.
    if (!statSync(dir, { throwIfNoEntry: false })?.isDirectory()) mkdirSync(dir, { recursive: withParents })
  } catch {
    return false
  }
  return !linkOnTheWay(cwd, dir)
}

/** Moves the file into `dir`, under the first free name among "name.png", "name-2.png" and so on. */
const placeUnderFreeName = (file: string, dir: string, wanted: string): string => {
  const { name: stem, ext } = path.parse(wanted)
  for (let suffix = 1; ; suffix++) {
    const name = suffix === 1 ? wanted : `${stem}-${suffix}${ext}`
    try {
      // The loop relies on an EEXIST error for a taken name, so no separate check can go stale
      // before the move. Any other error ends the loop.
      placeFile(file, path.join(dir, name))
      return name
    } catch (error) {
      if (errCode(error) !== 'EEXIST') throw error
    }
  }
}

/** Stores an uploaded picture (`data`, in base64) and never overwrites. Without `makeRoot`, `root` must exist. */
export const addAsset = (
  cwd: string,
  name: unknown,
  data: unknown,
  root: string,
  makeRoot = true,
): { src: string } => {
  if (typeof name !== 'string' || name.length > MAX_UPLOAD_NAME || typeof data !== 'string') {
    throw new Error(ASSET_COPY.assetBad)
  }
  const bytes = decodeUpload(data)
  // The bytes decide the extension, so a JPEG uploaded as "Logo.PNG" becomes "Logo.jpg".
  const kind = pictureKind(bytes)
  if (!kind) throw new Error(ASSET_COPY.assetBad)
  const dir = path.join(root, ASSETS_DIR)
  if (!makeFolder(cwd, dir, makeRoot)) throw new Error(ASSET_COPY.assetNoFolder)

  // Written beside its target, so the final name appears only once all bytes are on disk.
  const tempFile = path.join(dir, `.${randomBytes(8).toString('hex')}.tmp`)
  try {
    writeFileSync(tempFile, bytes, { flag: 'wx', flush: true })
    return { src: srcFor(placeUnderFreeName(tempFile, dir, cleanAssetName(name, kind))) }
  } finally {
    // Also runs after a failed write or move; `force` ignores that a moved file is already gone.
    rmSync(tempFile, { force: true })
  }
}
