/*
 * Signs manifests with a fresh key and checks that `verifyManifest` returns the content of a good
 * one and null for each altered one. The cases cover the envelope, the signature, the version and
 * the file entries.
 */
import { generateKeyPairSync } from 'node:crypto'
import { expect, test } from 'vitest'
import { publicHalf, signManifest } from '../../../../../../scripts/package/pack.mjs'
import { verifyManifest } from './manifest'

const key = generateKeyPairSync('ed25519').privateKey
const file = { url: 'https://feed.test/a.zip', sha256: 'ab'.repeat(32), size: 3 }
const manifest = { version: '1.2.3', files: { arm64: file } }
const signed = signManifest(manifest, key)
/**
 * The change is made before signing, so the signature is valid and only the check of the entry can
 * refuse it. The arm64 entry stays good: one bad entry is enough to refuse the whole manifest.
 */
const withFile = (change: object) =>
  signManifest({ ...manifest, files: { arm64: file, x64: { ...file, ...change } } }, key)

test('a signed manifest is accepted', () => {
  expect(verifyManifest(signed, publicHalf(key))).toEqual(manifest)
})

test.for(
  Object.entries({
    'no object': 'text',
    'no signature': { manifest: signed.manifest },
    'one more blank': { ...signed, manifest: `${signed.manifest} ` },
    'another key': signManifest(manifest, generateKeyPairSync('ed25519').privateKey),
    'a version with a suffix': signManifest({ ...manifest, version: '1.2.3-beta' }, key),
    'a version that is a path': signManifest({ ...manifest, version: '../1.2.3' }, key),
    'no files': signManifest({ version: '1.2.3' }, key),
    'plain HTTP': withFile({ url: 'http://feed.test/a.zip' }),
    'a digest in upper case': withFile({ sha256: 'AB'.repeat(32) }),
    'a size that is a text': withFile({ size: '3' }),
  }),
)('refused: %s', ([, body]) => {
  expect(verifyManifest(body, publicHalf(key))).toBeNull()
})
