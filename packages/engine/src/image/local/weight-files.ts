// The files of each model in its repository, with their sizes in bytes.
import type { Pin } from '../../model-hub'

/** A file without `pin` is verified against the hub's listing. */
export type WeightFile = readonly [path: string, size: number, pin?: Pin]

/**
 * `model_index.json` names the parts of the pipeline, and the folders hold them. Big weights are
 * split into numbered shards, and the `.index.json` beside them maps tensors to shard names, so a
 * shard must keep its exact name. The two shards of `text_encoder_2` take about 9.5 GB and the
 * three of `transformer` about 23.8 GB, of about 33.7 GB in total.
 */
export const FLUX_SCHNELL_FILES: readonly WeightFile[] = [
  ['model_index.json', 536],
  ['scheduler/scheduler_config.json', 274],
  ['text_encoder/config.json', 613],
  ['text_encoder/model.safetensors', 246_144_352],
  ['text_encoder_2/config.json', 782],
  ['text_encoder_2/model-00001-of-00002.safetensors', 4_994_582_224],
  ['text_encoder_2/model-00002-of-00002.safetensors', 4_530_066_360],
  ['text_encoder_2/model.safetensors.index.json', 19_885],
  ['tokenizer/merges.txt', 524_619],
  ['tokenizer/special_tokens_map.json', 588],
  ['tokenizer/tokenizer_config.json', 705],
  ['tokenizer/vocab.json', 1_059_962],
  ['tokenizer_2/special_tokens_map.json', 2_543],
  ['tokenizer_2/spiece.model', 791_656],
  ['tokenizer_2/tokenizer.json', 2_424_235],
  ['tokenizer_2/tokenizer_config.json', 20_817],
  ['transformer/config.json', 321],
  ['transformer/diffusion_pytorch_model-00001-of-00003.safetensors', 9_962_580_296],
  ['transformer/diffusion_pytorch_model-00002-of-00003.safetensors', 9_949_328_904],
  ['transformer/diffusion_pytorch_model-00003-of-00003.safetensors', 3_870_584_832],
  ['transformer/diffusion_pytorch_model.safetensors.index.json', 120_822],
  ['vae/config.json', 774],
  ['vae/diffusion_pytorch_model.safetensors', 167_666_902],
]

/**
 * About 32.8 GB in total, of which the three `transformer` shards take about 24.6 GB. The `vae`
 * weights have the same path and size as in the FLUX list, so neither tells the two models apart.
 * No entry has a pin, so the hub's listing decides whether a file is right.
 */
export const Z_IMAGE_TURBO_FILES: readonly WeightFile[] = [
  ['model_index.json', 467],
  ['scheduler/scheduler_config.json', 173],
  ['text_encoder/config.json', 726],
  ['text_encoder/generation_config.json', 239],
  ['text_encoder/model-00001-of-00003.safetensors', 3_957_900_840],
  ['text_encoder/model-00002-of-00003.safetensors', 3_987_450_520],
  ['text_encoder/model-00003-of-00003.safetensors', 99_630_640],
  ['text_encoder/model.safetensors.index.json', 32_819],
  ['tokenizer/merges.txt', 1_671_853],
  ['tokenizer/tokenizer.json', 11_422_654],
  ['tokenizer/tokenizer_config.json', 9_732],
  ['tokenizer/vocab.json', 2_776_833],
  ['transformer/config.json', 473],
  ['transformer/diffusion_pytorch_model-00001-of-00003.safetensors', 9_973_693_184],
  ['transformer/diffusion_pytorch_model-00002-of-00003.safetensors', 9_973_714_824],
  ['transformer/diffusion_pytorch_model-00003-of-00003.safetensors', 4_672_282_880],
  ['transformer/diffusion_pytorch_model.safetensors.index.json', 48_969],
  ['vae/config.json', 805],
  ['vae/diffusion_pytorch_model.safetensors', 167_666_902],
]

/**
 * About 2.1 GB in total, with one weight file per part and therefore no shard index. The weights
 * have `fp16` in their names: a loader that is not asked for this variant looks for the names
 * without it and does not find them.
 */
export const SD15_FILES: readonly WeightFile[] = [
  ['model_index.json', 541],
  ['scheduler/scheduler_config.json', 308],
  ['text_encoder/config.json', 617],
  ['text_encoder/model.fp16.safetensors', 246_144_864],
  ['tokenizer/merges.txt', 524_619],
  ['tokenizer/special_tokens_map.json', 472],
  ['tokenizer/tokenizer_config.json', 806],
  ['tokenizer/vocab.json', 1_059_962],
  ['unet/config.json', 743],
  ['unet/diffusion_pytorch_model.fp16.safetensors', 1_719_125_304],
  ['vae/config.json', 547],
  ['vae/diffusion_pytorch_model.fp16.safetensors', 167_335_342],
]
