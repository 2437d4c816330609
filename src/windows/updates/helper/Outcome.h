#pragma once

// The exit statuses of quorvane-unpack.
enum class UnpackOutcome { Unpacked = 0, Misused = 2, WrongSignature, WrongContent, CannotWrite };
