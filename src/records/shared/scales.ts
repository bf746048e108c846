// In V8 `10 ** -4` and `10 ** -5` are one bit off, and exported values would show it.
const powers = Array.from({ length: 256 }, (_, index) => Number(`1e${index - 128}`))

/** 10 to the power of a signed byte, exactly as its literal. */
export const powerOfTen = (exponent: number): number => powers[exponent + 128]
