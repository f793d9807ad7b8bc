// The code of a neural model for tests. Once a model is loaded, the code returns its input.
extern "C" {
void* _newi4()
{
    return new int(0);
}
void _deli4(void* instance)
{
    delete static_cast<int*>(instance);
}
int _load_(void* instance, int, int, int, int, const char*, int size)
{
    return *static_cast<int*>(instance) = size;
}
int _prdct(void* instance, const float* input, int inputs, float* output, int outputs)
{
    for (int i = 0; i < outputs; ++i)
        output[i] = input[i % inputs];
    return *static_cast<int*>(instance);
}
}
