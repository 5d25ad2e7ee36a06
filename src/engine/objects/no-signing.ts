// Stands in for the libraries by which the object library signs files. Nothing here does, and they are large.

class Unavailable {}

export {
  Unavailable as Boolean,
  Unavailable as Constructed,
  Unavailable as createCMSECDSASignature,
  Unavailable as CryptoEngine,
  Unavailable as fromBER,
  Unavailable as Integer,
  Unavailable as Null,
  Unavailable as ObjectIdentifier,
  Unavailable as OctetString,
  Unavailable as Sequence,
  Unavailable as UTCTime,
}
