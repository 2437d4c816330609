"""The voices of the engine, by the ids and names that the program knows them by."""

from dataclasses import dataclass
from itertools import groupby

KOKORO = "kokoro"
SUPERTONIC = "supertonic"


@dataclass(frozen=True)
class Voice:
    id: str
    name: str
    gender: str
    language: str  # a tag with its region, such as "en-US"
    provider: str
    speaker: int  # the voice's number in its model


# In the order of the model: a voice's place here is its speaker number.
_KOKORO_IDS = """
    af_alloy af_aoede af_bella af_heart af_jessica af_kore af_nicole af_nova af_river af_sarah af_sky
    am_adam am_echo am_eric am_fenrir am_liam am_michael am_onyx am_puck am_santa
    bf_alice bf_emma bf_isabella bf_lily bm_daniel bm_fable bm_george bm_lewis
    ef_dora em_alex ff_siwis hf_alpha hf_beta hm_omega hm_psi if_sara im_nicola
    jf_alpha jf_gongitsune jf_nezumi jf_tebukuro jm_kumo pf_dora pm_alex pm_santa
    zf_xiaobei zf_xiaoni zf_xiaoxiao zf_xiaoyi zm_yunjian zm_yunxi zm_yunxia zm_yunyang
""".split()

# Its Japanese voices are left out: they drop every kanji.
_KOKORO_LANGUAGES = {
    "a": "en-US", "b": "en-GB", "e": "es-ES", "f": "fr-FR", "h": "hi-IN",
    "i": "it-IT", "p": "pt-BR", "z": "zh-CN",
}  # fmt: skip

# In the order of the model, as far as it is known: it names its speakers nowhere.
_SUPERTONIC_NAMES = {
    "F1": "Aria", "F2": "Luna", "F3": "Mira", "F4": "Iris", "F5": "Wren",
    "M1": "Kai", "M2": "Milo", "M3": "Theo", "M4": "Rune", "M5": "Bram",
}  # fmt: skip

_SUPERTONIC_LANGUAGES = """
    en-US ko-KR ja-JP ar-SA bg-BG cs-CZ da-DK de-DE el-GR es-ES et-EE fi-FI fr-FR hi-IN hr-HR hu-HU
    id-ID it-IT lt-LT lv-LV nl-NL pl-PL pt-PT ro-RO ru-RU sk-SK sl-SI sv-SE tr-TR uk-UA vi-VN
""".split()


def _gender(letter: str) -> str:
    return "female" if letter.lower() == "f" else "male"


KOKORO_VOICES = [
    Voice(id, id[3:].capitalize(), _gender(id[1]), _KOKORO_LANGUAGES[id[0]], KOKORO, speaker)
    for speaker, id in enumerate(_KOKORO_IDS)
    if id[0] in _KOKORO_LANGUAGES
]

SUPERTONIC_VOICES = [
    Voice(f"st_{language[:2]}_{style}", name, _gender(style[0]), language, SUPERTONIC, speaker)
    for language in _SUPERTONIC_LANGUAGES
    for speaker, (style, name) in enumerate(_SUPERTONIC_NAMES.items())
]


# A language without a chosen voice is read with the first one listed.
_BEST = {"af_heart", "bf_emma"}


def languages(voices: list[Voice]) -> list[dict]:
    """One entry for each language and provider, its best voice first."""
    return [
        {
            "code": language,
            "provider": provider,
            "voices": [
                {"id": voice.id, "name": voice.name, "gender": voice.gender}
                for voice in sorted(group, key=lambda voice: voice.id not in _BEST)
            ],
        }
        for (provider, language), group in groupby(voices, key=lambda voice: (voice.provider, voice.language))
    ]
