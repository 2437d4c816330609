"""Makes the recognition library's own kind of file of a Whisper model as its publisher offers it."""

import json
import re
import struct
from collections.abc import Callable, Iterator
from pathlib import Path

import numpy as np

RENAMED = {
    "model.": "",
    "layers": "blocks",
    "self_attn_layer_norm": "attn_ln",
    "encoder_attn_layer_norm": "cross_attn_ln",
    "final_layer_norm": "mlp_ln",
    "self_attn": "attn",
    "encoder_attn": "cross_attn",
    "q_proj": "query",
    "k_proj": "key",
    "v_proj": "value",
    "out_proj": "out",
    "fc1": "mlp.0",
    "fc2": "mlp.2",
    "encoder.layer_norm": "encoder.ln_post",
    "decoder.layer_norm": "decoder.ln",
    "embed_positions.weight": "positional_embedding",
    "embed_tokens": "token_embedding",
}
SIZES = (
    "vocab_size max_source_positions d_model encoder_attention_heads encoder_layers "
    "max_target_positions d_model decoder_attention_heads decoder_layers num_mel_bins"
)
TEXT_TOKENS = 50257  # the others are the library's own affair
BLOCK = 32  # weights that share a scale


def q8_0(weights: np.ndarray) -> bytes:
    """A scale and 32 signed bytes."""
    scale = np.abs(weights).max(axis=1, keepdims=True) / np.float32(127)
    scaled = _divided(weights, scale)
    rounded = np.trunc(scaled + np.copysign(np.float32(0.5), scaled))
    return np.hstack([_bytes(scale.astype("<f2")), _bytes(rounded.astype("i1"))]).tobytes()


def q5_0(weights: np.ndarray) -> bytes:
    """A scale, the fifth bits, and the lower four of weight n beside those of weight n + 16."""
    furthest = np.take_along_axis(weights, np.abs(weights).argmax(axis=1)[:, None], axis=1)
    scale = furthest / np.float32(-16)
    levels = np.minimum(31, _divided(weights, scale) + np.float32(16.5)).astype("u1")
    fifths = np.packbits(levels >> 4, axis=1, bitorder="little")
    lower = levels & 15
    return np.hstack([_bytes(scale.astype("<f2")), fifths, lower[:, :16] | lower[:, 16:] << 4]).tobytes()


def _divided(weights: np.ndarray, scale: np.ndarray) -> np.ndarray:
    return weights * np.divide(np.float32(1), scale, out=np.zeros_like(scale), where=scale != 0)


def _bytes(numbers: np.ndarray) -> np.ndarray:
    return np.ascontiguousarray(numbers).view("u1")


# Each kind's number as a file and as a matrix.
KINDS = {q8_0: (2007, 8), q5_0: (2008, 6)}


def write(kind: Callable[[np.ndarray], bytes], source: Path, out: Path) -> None:
    """`source` holds config.json, vocab.json and model.safetensors."""
    config = json.loads((source / "config.json").read_bytes())
    of_file, of_matrix = KINDS[kind]
    with out.open("wb") as file:
        file.write(struct.pack("<12i", 0x67676D6C, *(config[size] for size in SIZES.split()), of_file))
        filters = mel_filters(config["num_mel_bins"])
        file.write(struct.pack("<2i", *filters.shape) + filters.tobytes())
        tokens = token_bytes(json.loads((source / "vocab.json").read_bytes()))
        file.write(struct.pack("<i", len(tokens)))
        for token in tokens:
            file.write(struct.pack("<i", len(token)) + token)
        for name, tensor in tensors(source / "model.safetensors"):
            if tensor.ndim == 1 or re.search("bias|positional", name):
                number, content = 0, tensor.astype("<f4").tobytes()
            elif tensor.ndim > 2:
                number, content = 1, tensor.astype("<f2").tobytes()
            else:
                number, content = of_matrix, kind(tensor.astype("f4").reshape(-1, BLOCK))
            file.write(struct.pack("<3i", tensor.ndim, len(name), number))
            file.write(struct.pack(f"<{tensor.ndim}i", *reversed(tensor.shape)) + name.encode() + content)


def tensors(path: Path) -> Iterator[tuple[str, np.ndarray]]:
    """Under the library's names."""
    with path.open("rb") as file:
        (length,) = struct.unpack("<Q", file.read(8))
        entries = json.loads(file.read(length))
    content = np.memmap(path, mode="r", offset=8 + length)
    for name, entry in entries.items():
        if name == "__metadata__" or name.startswith("proj_out"):  # the latter is the token table once more
            continue
        for theirs, ours in RENAMED.items():
            name = name.replace(theirs, ours)
        begin, end = entry["data_offsets"]
        shape = [*entry["shape"], 1] if re.fullmatch(r"encoder\.conv\d\.bias", name) else entry["shape"]
        yield name, content[begin:end].view({"F16": "<f2", "F32": "<f4"}[entry["dtype"]]).reshape(shape)


def mel_filters(bands: int) -> np.ndarray:
    """Slaney's scale: linear up to 1 kHz, logarithmic above; each triangle has the same area."""
    step = np.log(6.4) / 27
    mels = np.linspace(0, 15 + np.log(8) / step, bands + 2)
    edges = np.where(mels < 15, mels * 200 / 3, 1000 * np.exp((mels - 15) * step))
    hertz = np.linspace(0, 8000, 201)
    low, middle, high = (edges[first : first + bands, None] for first in range(3))
    triangles = np.maximum(0, np.minimum((hertz - low) / (middle - low), (high - hertz) / (high - middle)))
    return (triangles * 2 / (high - low)).astype("<f4")


def token_bytes(vocabulary: dict[str, int]) -> list[bytes]:
    """The vocabulary writes each byte as a printable character."""
    printable = [*range(33, 127), *range(161, 173), *range(174, 256)]
    others = [byte for byte in range(256) if byte not in printable]
    byte_of = {chr(byte): byte for byte in printable} | {chr(256 + place): byte for place, byte in enumerate(others)}
    tokens = sorted(vocabulary, key=vocabulary.get)[:TEXT_TOKENS]
    return [bytes(byte_of[character] for character in token) for token in tokens]
