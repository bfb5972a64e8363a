#pragma once

/// An element where it lies: of any alignment, and of whatever type its owner gave it.
template <class Value> struct [[gnu::packed, gnu::may_alias]] ElementInPlace { Value value; };
