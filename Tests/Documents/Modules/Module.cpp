// A code module for tests, built once for each version. The static variable in an inline function keeps the
// module in memory after `dlclose`.
inline int& instances()
{
    static int count = 0;
    return count;
}

extern "C" {
int versn()
{
    return VERSION;
}
void* _newi4()
{
    ++instances();
    return &instances();
}
int prdct(void*, const float* input, int inputs, float* output, int outputs)
{
    for (int i = 0; i < outputs; ++i)
        output[i] = VERSION * input[i % inputs];
    return 1;
}
}
