#pragma once

#include <boost/logic/tribool.hpp>

/// A tri-state as one letter, so that tables stay short: y, n or ?.
inline char letterOf(boost::logic::tribool aAnswer) { return aAnswer ? 'y' : !aAnswer ? 'n' : '?'; }
